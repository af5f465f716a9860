import { runAfter } from "../../core/runAfter.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { isSounding, onSoundsStopped, stopSounds } from "../../engine/sounds.ts";
import type { CueValue } from "../../parser/ast.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import type { TriggerConfig } from "./triggerConfig.ts";
import { type TriggerItem, triggerConfigToDSL } from "./triggerConfigToDSL.ts";

const FLASH_MS = 100;
const FLASH = { background: "rgba(0, 220, 255, 0.4)", transform: "scale(1.05)" };
/** Seconds. */
const IMPULSE_FADE = 0.3;
const SYNTH_RELEASE = 0.1;

/** Counts the starts under each uid, so that the end of an earlier one does not end the next. */
const starts = new Map<string, number>();

/** The cue by which a contribution sounds: written by hand, or as its settings say. Empty for one without a source. */
export function cueTextOf(item: TriggerItem): string {
  return item.trigger?.dslOverride?.trim() || triggerConfigToDSL(item);
}

/**
 * Plays a contribution as a tap on it does: what goes on by itself is stopped by the second tap. `light` flashes.
 */
export function executeTrigger(item: TriggerItem, light?: HTMLElement): void {
  const { id, trigger } = item;
  const text = cueTextOf(item);
  if (!trigger || !text) {
    console.warn("[trigger] No source path configured:", id);
    return;
  }
  light?.animate([FLASH, {}], FLASH_MS);
  const uid = uidOf(text);
  const ending = trigger.dslOverride ? undefined : endedByTap(trigger);
  if (ending !== undefined && isSounding(uid)) {
    stopSounds(uid, ending);
    return;
  }
  fireCue(text, { force: true, byClick: true });
  const { lifespanMode, lifespan } = trigger.impulse ?? {};
  if (trigger.type !== "audioImpulse" || lifespanMode !== "fixed" || typeof lifespan !== "number") return;
  const start = (starts.get(uid) ?? 0) + 1;
  starts.set(uid, start);
  runAfter(lifespan * 1000, () => starts.get(uid) === start && stopSounds(uid));
}

/** Ends all that sounds for a contribution. */
export function stopTrigger(item: TriggerItem, fade?: number): void {
  const text = cueTextOf(item);
  if (text) stopSounds(uidOf(text), fade ?? item.trigger?.playback?.fadeOut);
}

/** The fade with which a second tap ends it; undefined for what a tap starts once more. */
function endedByTap({ type, playback, impulse, synth }: TriggerConfig): CueValue | undefined {
  if (type === "synth") return synth?.env?.r ?? SYNTH_RELEASE;
  const isStream = type === "audioImpulse" && impulse?.lifespanMode !== "gate";
  return isStream ? (playback?.fadeOut ?? IMPULSE_FADE) : undefined;
}

function uidOf(text: string): string {
  const cue = parseCueToAST(text);
  return cue ? cueUid(cue, null) : "";
}

onSoundsStopped((uid) => {
  if (uid === null) starts.clear();
  else starts.delete(uid);
});
