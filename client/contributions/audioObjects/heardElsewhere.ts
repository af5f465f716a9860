import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { onRegionEnd } from "../../engine/checkCueTriggers.ts";
import { onPlayedElsewhere } from "../../engine/dispatchCue.ts";
import { NOBODY } from "../../engine/roles.ts";
import type { CueAst } from "../../parser/ast.ts";
import { cueParameter } from "../../parser/cueParameter.ts";
import { ensureAudioExtension } from "../../sound/buffers/audioExtension.ts";
import { lengthOfSound } from "../../sound/buffers/audioFiles.ts";
import type { SyncedHit } from "../../sound/pools/playPool.ts";
import { poolFile } from "../../sound/pools/poolFolder.ts";
import { playsIn } from "../../sound/voices/audioRequest.ts";
import { numberIn, speedIn } from "../../sound/voices/steps.ts";
import { liveObject } from "./drawObjects.ts";

/** Objects that others play now, and this page does not. Nobody says when a sound has ended, so it is worked out here. */
const ends = new Map<string, Timer | undefined>();

export const isHeardElsewhere = (id: string): boolean => ends.has(id);

export function endElsewhere(id: string): void {
  callOff(ends.get(id));
  ends.delete(id);
  liveObject(id)?.holder.classList.remove("is-heard-elsewhere");
}

onPlayedElsewhere((element) => {
  const id = element.getAttribute("data-audio-object-id");
  if (id) void beginElsewhere(id);
});
onRegionEnd(({ element }) => {
  const id = element.getAttribute("data-audio-object-id");
  if (id) endElsewhere(id);
});

/** Seconds, of a file that nobody has named. */
const UNKNOWN = 3;

/** `hit` is what was chosen from a folder. */
export async function beginElsewhere(id: string, hit?: SyncedHit): Promise<void> {
  endElsewhere(id);
  const { cue = null, holder, object } = liveObject(id) ?? {};
  if (!cue || !holder || object?.playbackClients?.includes(NOBODY)) return;
  ends.set(id, undefined);
  holder.classList.add("is-heard-elsewhere");
  const seconds = await secondsOf(cue, hit);
  // One that was stopped meanwhile, or played again, has another end.
  if (!ends.has(id) || ends.get(id)) return;
  if (Number.isFinite(seconds))
    ends.set(
      id,
      runAfter(seconds * 1000, () => endElsewhere(id)),
    );
}

/** Seconds; Infinity for what goes on until it is stopped, or until the playhead leaves it. */
export async function secondsOf(cue: CueAst, { syncedFile, syncedSpeed }: SyncedHit = {}): Promise<number> {
  if (cue.type === "cueSynth") return numberIn(cueParameter(cue, "dur")) || Number.POSITIVE_INFINITY;
  if (cue.type === "cueAudioImpulse") return Number.POSITIVE_INFINITY;
  const isPool = cue.type === "cueAudioPool";
  if (isPool && !syncedFile) return UNKNOWN;
  const file = isPool ? poolFile(cue, syncedFile!) : cueParameter(cue, "src");
  const length = await lengthOfSound(ensureAudioExtension(String(file))).catch(() => 0);
  const speed = Math.abs(syncedSpeed ?? speedIn(cueParameter(cue, "speed"))) || 1;
  return length && (length * playsIn(cueParameter(cue, "loop"))) / speed;
}
