/*
 * Readies the cue of a sound folder before its first hit: effects and info box at once, then the
 * list of files, then the sounds and their contours. When the folder has files, the promise waits
 * for the first `most` of them only, and the rest load behind it. The element's signal is asked
 * after each wait, since the cue can go meanwhile.
 */
import { cueUid } from "../../engine/cueUid.ts";
import { noteProblem } from "../../score/problems.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { expectSounds } from "../buffers/expectedSounds.ts";
import { readInTurn } from "../buffers/soundsAhead.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { prepareEffects } from "../graph/voiceEffects.ts";
import { hasNoWaveform } from "../labels/voiceBoxes.ts";
import { ensureAudioPool } from "./audioPools.ts";
import { primePoolBox } from "./poolBox.ts";
import { type FolderCue, poolFile, poolPath } from "./poolFolder.ts";
import { showPool } from "./showPool.ts";

export interface Preview {
  /** What the waveform says of the cue before it plays. */
  readonly details: string;
  /** More contours over each other show nothing more. */
  readonly most: number;
}

/** The score opens once the first files are there; the others follow while it is open. */
export async function primePool(cue: FolderCue, element: Element, { details, most }: Preview): Promise<void> {
  prepareEffects(sharedAudioCtx, cue.params);
  if (hasNoWaveform(cue.params["waveform"])) primePoolBox(element, cue);
  const { signal } = scopeOf(element);
  const [uid, path] = [cueUid(cue, element), poolPath(cue)];
  if (!path) return;
  const { files } = await ensureAudioPool(uid, { path, mode: String(cue.mode) });
  if (signal.aborted) return;
  const paths = files.map((file) => poolFile(cue, file));
  const [first] = paths;
  if (!first) {
    noteProblem(path, `there are no sounds in the folder “audio/${path}” of the project.`);
    return;
  }
  expectSounds(element, paths, cue.params);
  // A file that cannot be read becomes null: it lacks its own contour, but the others still show,
  // and the reads that nobody awaits leave no unhandled rejection.
  const sounds = paths.map((file) => readInTurn(file).catch(() => null));
  const outlines = await Promise.all(sounds.slice(0, most));
  // Asked this late, so that a cue without a waveform still has its sounds read ahead.
  if (signal.aborted || hasNoWaveform(cue.params["waveform"])) return;
  const waveform = showPool(cue, element, first, details);
  for (const [index, outline] of outlines.entries())
    if (outline) waveform?.addPeakLayer(`preview-${paths[index]}`, { outline, isPreview: true });
}
