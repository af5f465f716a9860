import { during, happening, isBy } from "../../core/happening.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { shouldPlayOnThisClientDSL } from "../../engine/roles.ts";
import { isSounding, stopSounds } from "../../engine/sounds.ts";
import type { CueAst, CueValue } from "../../parser/ast.ts";
import { cuesIn } from "../../parser/cueId.ts";
import { CUE_KINDS } from "../../parser/kinds/cueKinds.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { clickKindOf } from "../../sound/clickRules.ts";
import { handleAudioPoolCue, type PoolHit, type SyncedHit } from "../../sound/pools/playPool.ts";
import { byHand, eventNow } from "../../transport/jumps/eventIdentity.ts";
import { asOwnCue } from "./ownCue.ts";
import { showRunning } from "./showRunning.ts";
import type { TriggerConfig } from "./triggerConfig.ts";
import { isBare, type TriggerItem, triggerConfigToDSL } from "./triggerConfigToDSL.ts";

const FLASH_MS = 100;
const FLASH = { background: "rgba(0, 220, 255, 0.4)", transform: "scale(1.05)" };
/** Seconds. */
const IMPULSE_FADE = 0.3;
const SYNTH_RELEASE = 0.1;

/** The cue by which a contribution sounds: written by hand, or as its settings say. Empty for one without a source. */
export function triggerCueText(item: TriggerItem): string {
  const written = item.trigger?.dslOverride?.trim();
  return written ? asOwnCue(written, item.id, isBare(item)) : triggerConfigToDSL(item);
}

export interface Execution {
  /** Flashes. */
  readonly light?: Element | undefined;
  /** Carries the cue, and shows its sound. */
  readonly element?: Element | null;
  /** Another page has begun: the same is played here, and nothing stopped. */
  readonly theirs?: SyncedHit;
}

/**
 * Plays a contribution as a tap on it does: what goes on by itself is stopped by the second tap. Answers what others
 * need to play the same, once that is known.
 */
export function executeTrigger(
  item: TriggerItem,
  execution: Execution = {},
): Promise<PoolHit | null> | "stopped" {
  const { id, trigger, scope } = item;
  // Words that somebody has written for themselves are not for the others' screens.
  if (scope === "local" && happening().event === null)
    return during({ event: eventNow(id) }, () => executeTrigger(item, execution));
  const { light, element = null, theirs } = execution;
  const [text, ...others] = cuesIn(triggerCueText(item));
  if (!trigger || !text) {
    console.warn("[trigger] No source path configured:", id);
    return NOTHING;
  }
  const cue = read(text);
  if (!cue) return NOTHING;
  light?.animate([FLASH, {}], FLASH_MS);
  const uid = cueUid(cue, element);
  const ending = trigger.dslOverride ? undefined : endedByTap(trigger);
  if (ending !== undefined && isSounding(uid)) {
    if (theirs) return NOTHING;
    stopSounds(uid, ending);
    return "stopped";
  }
  // Every page plays by itself what its playhead meets, and the room hears of it once.
  const isOwn = scope === "local" || !isBy("score");
  const answer = play(cue, { element, theirs, isOwn });
  for (const other of others) fire(other, element, isOwn && !theirs);
  if (light) void answer.then(() => showRunning(light, uid));
  return answer;
}

const NOTHING = Promise.resolve(null);

/** What this page alone plays is told as a hand's act. But wherever its score leads by itself, no hand has led. */
function fire(cue: CueAst | string, element: Element | null, isOwn: boolean): unknown {
  const act = () => fireCue(cue, { element, force: true });
  const tree = typeof cue === "string" ? read(cue) : cue;
  const leads = isBy("score") && tree && CUE_KINDS[tree.type].leads;
  return isOwn && !leads ? byHand(act) : act();
}

async function play(
  cue: CueAst,
  { element, theirs, isOwn }: { element: Element | null; theirs: SyncedHit | undefined; isOwn: boolean },
): Promise<PoolHit | null> {
  const drawn = asPool(cue);
  const isSame = theirs?.syncedFile && drawn.type === "cueAudioPool" && shouldPlayOnThisClientDSL(drawn);
  const answer = await (isSame
    ? handleAudioPoolCue(drawn, element, theirs)
    : fire(drawn, element, isOwn || CUE_KINDS[drawn.type].sounds === true));
  return isHit(answer) ? answer : null;
}

/** A single file whose voices differ is a pool of one: what it draws can be told. */
function asPool(cue: CueAst): CueAst {
  if (cue.type !== "cueAudio" || clickKindOf(cue) !== "voices") return cue;
  const { type: _, src = "", uid = src, params, ...main } = cue;
  const written = { poly: 1, ...main, ...params, uid, path: src, singleFile: true };
  return { type: "cueAudioPool", uid, path: src, format: "wav", mode: "sequential", params: written };
}

function isHit(answer: unknown): answer is PoolHit {
  return typeof answer === "object" && answer !== null && "selectedFile" in answer;
}

/** Others have played it for so many seconds. What they have drawn from a folder, only they know. */
export function joinTrigger(item: TriggerItem, missed: number, light?: Element): void {
  const [text = ""] = cuesIn(triggerCueText(item));
  const cue = read(text);
  if (!cue || !CUE_KINDS[cue.type].sounds || asPool(cue).type === "cueAudioPool") return;
  fireCue(cue, { missed });
  if (light) showRunning(light, cueUid(cue, null));
}

export function isPlaying(item: TriggerItem): boolean {
  return isSounding(uidOf(triggerCueText(item)));
}

/** Ends all that sounds for a contribution. */
export function stopTrigger(item: TriggerItem, fade?: number): void {
  const text = triggerCueText(item);
  if (text) stopSounds(uidOf(text), fade ?? item.trigger?.playback?.fadeOut);
}

/** The fade with which a second tap ends it; undefined for what a tap starts once more. */
function endedByTap({ type, playback, synth }: TriggerConfig): CueValue | undefined {
  if (type === "synth") return synth?.env?.r ?? SYNTH_RELEASE;
  return type === "audioImpulse" ? (playback?.fadeOut ?? IMPULSE_FADE) : undefined;
}

function uidOf(text: string): string {
  const cue = read(text);
  return cue ? cueUid(cue, null) : "";
}

function read(text: string): CueAst | null {
  try {
    return parseCueToAST(text);
  } catch (error) {
    console.error("[trigger] Execution failed:", error);
    return null;
  }
}
