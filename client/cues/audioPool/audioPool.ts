import { cueUid } from "../../engine/cueUid.ts";
import { defineCue, type FoundCue } from "../../engine/defineCue.ts";
import type { CueAudioPool } from "../../parser/ast.ts";
import { noteUnreadableCue } from "../../score/unreadableCues.ts";
import { fetchAudioBuffer } from "../../sound/buffers/audioFiles.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { prepareEffects } from "../../sound/graph/voiceEffects.ts";
import { hasNoWaveform } from "../../sound/labels/voiceBoxes.ts";
import { ensureAudioPool } from "../../sound/pools/audioPools.ts";
import { handleAudioPoolCue, poolFile, poolPath } from "../../sound/pools/playPool.ts";
import { primePoolBox } from "../../sound/pools/poolBox.ts";
import { showPool } from "../../sound/pools/showPool.ts";
import { scopeOf } from "../../state/cueScope.ts";

/** `audioPool(path:drops, poly:4, pan:rand(-1,1))` plays another file of a folder at each hit. */
defineCue("cueAudioPool", {
  prime({ cue, element }) {
    prepareEffects(sharedAudioCtx, cue.params);
    if (hasNoWaveform(cue.params["waveform"])) primePoolBox(element, cue.params);
    return poolPath(cue) ? primePool({ cue, element }) : undefined;
  },
  fire: (cue, { element }) => handleAudioPoolCue(cue, element),
});

/** More contours over each other show nothing more. */
const MOST_PREVIEWS = 5;

/** The score opens once the first files are there; the others follow while it is open. */
async function primePool({ cue, element }: Pick<FoundCue<"cueAudioPool">, "cue" | "element">): Promise<void> {
  const { signal } = scopeOf(element);
  const [uid, path] = [cueUid(cue, element), poolPath(cue)];
  const { files } = await ensureAudioPool(uid, { path, mode: String(cue.mode) });
  if (signal.aborted) return;
  const paths = files.map((file) => poolFile(cue, file));
  const [first] = paths;
  if (!first) {
    noteUnreadableCue(path, `there are no sounds in the folder “${path}”.`);
    return;
  }
  const previews = paths.slice(0, MOST_PREVIEWS);
  const buffers = await Promise.all(previews.map((file) => fetchAudioBuffer(file).catch(() => null)));
  if (signal.aborted) return;
  if (!hasNoWaveform(cue.params["waveform"])) {
    const waveform = showPool(cue, element, first, detailsOf(cue));
    for (const [index, buffer] of buffers.entries())
      if (buffer) waveform?.addPeakLayer(`preview-${previews[index]}`, { buffer, isPreview: true });
  }
  void loadOthers(paths.slice(MOST_PREVIEWS), signal);
}

function detailsOf(cue: CueAudioPool): string {
  const { mode, poly } = cue.params;
  const parts = [`path:${poolPath(cue)}`];
  if (mode && mode !== "shuffle") parts.push(`mode:${String(mode)}`);
  if (poly && poly !== 1) parts.push(`poly:${String(poly)}`);
  return parts.join(" | ");
}

/** One after the other, so that what is asked for meanwhile comes first. */
async function loadOthers(files: readonly string[], signal: AbortSignal): Promise<void> {
  for (const file of files) {
    if (signal.aborted) return;
    await fetchAudioBuffer(file, { isAwaited: false }).catch(() => null);
  }
}
