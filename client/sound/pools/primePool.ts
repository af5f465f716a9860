import { cueUid } from "../../engine/cueUid.ts";
import { noteUnreadableCue } from "../../score/unreadableCues.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { fetchAudioBuffer } from "../buffers/audioFiles.ts";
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
    noteUnreadableCue(path, `there are no sounds in the folder “audio/${path}” of the project.`);
    return;
  }
  const previews = paths.slice(0, most);
  const buffers = await Promise.all(previews.map((file) => fetchAudioBuffer(file).catch(() => null)));
  if (signal.aborted) return;
  if (!hasNoWaveform(cue.params["waveform"])) {
    const waveform = showPool(cue, element, first, details);
    for (const [index, buffer] of buffers.entries())
      if (buffer) waveform?.addPeakLayer(`preview-${previews[index]}`, { buffer, isPreview: true });
  }
  void loadOthers(paths.slice(most), signal);
}

/** One after the other, so that what is asked for meanwhile comes first. */
async function loadOthers(files: readonly string[], signal: AbortSignal): Promise<void> {
  for (const file of files) {
    if (signal.aborted) return;
    await fetchAudioBuffer(file, { isAwaited: false }).catch(() => null);
  }
}
