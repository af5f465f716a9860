import { parseMidiSpec } from "../../../common/midiEvent.ts";
import { type MidiInMessage, oscIn } from "../../control/devices.ts";
import { hasMidi, openWebMidi } from "../../control/midi/midiDevices.ts";
import { onMidiPress } from "../../control/midi/midiPresses.ts";
import { asPart, happening } from "../../core/happening.ts";
import { publish } from "../../core/pageGlobals.ts";
import { onMessage, send } from "../../core/room.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import { endAnimation, isAtWork, obeyHand } from "../course.ts";
import { leadership } from "../leadership.ts";
import { type AnimEntry, animationsOn, onRegistered, velmoraAnimRegistry } from "../registry.ts";
import { placeOf, type RunPlace } from "../run.ts";
import type { ArmState } from "./armRules.ts";

/**
 * Performers start an armed animation with a hit, pause it with the next, and so on: on its label, on an address of
 * OSC or on a key of a MIDI device. The other pages follow.
 */

/** Who notices a hit: this page alone, as of a hand or of a pedal that is plugged in here, or all pages. */
type HeardBy = "this page" | "all pages";

/** A pedal at a machine with several pages is heard by each of them, and may come by way of the server as well. */
const SAME_PRESS_MS = 300;
/** When another page has last started or paused it, in ms of this page's monotonic clock. */
const followedAt = new WeakMap<AnimEntry, number>();

export const lastFollowed = (entry: AnimEntry) => followedAt.get(entry) ?? Number.NEGATIVE_INFINITY;

export function hitAnimation(entry: AnimEntry, heardBy: HeardBy): void {
  const act = () => hit(entry, heardBy);
  // What all hear has a name already, and may start several.
  if (happening().event) asPart(entry.uid, act);
  else byHand(act);
}

function hit(entry: AnimEntry, heardBy: HeardBy): void {
  const { cfg, uid } = entry;
  const event = happening().event ?? undefined;
  const { _resumeT: resumeT } = cfg;
  const wasAtWork = isAtWork(cfg);
  const next = obeyHand(entry, "hit");
  // One message to thirty pages would otherwise become thirty.
  if (!next || (heardBy === "all pages" && leadership.isFollower())) return;
  if (next === "paused") {
    // It rests on all screens in the same place, also for who comes later.
    send("arm_sync", { uid, state: "paused", ...toldPlace(placeOf(cfg._anim)) });
    return;
  }
  if (!wasAtWork) {
    tellStarted(entry);
    return;
  }
  leadership.take();
  const moved = resumeT === undefined ? null : placeOf(cfg._anim);
  send("arm_sync", { uid, state: "running", ...toldPlace(moved), resumeT, event });
}

/** Tells the room that a performer here has started an animation from its beginning. */
export function tellStarted({ uid, cfg }: AnimEntry): void {
  leadership.take();
  // The length of one step does not tell how far a list will have come.
  const dur = cfg._anim?.kind === "loop" ? cfg.dur : undefined;
  send("arm_sync", { uid, state: "running", dur, startT: 0, event: cfg._event });
}

function toldPlace(place: RunPlace | null) {
  if (!place) return {};
  const { phase, direction, round, step } = place;
  return { resumeT: phase, dir: direction, round, step };
}

/** Another page has started or paused it, at a place if one is given. The room is not told again, nor led by this. */
export function applyRemoteArmSync(uid: string, state: "running" | "paused", at?: RunPlace): void {
  const entry = velmoraAnimRegistry[uid];
  if (!entry) return;
  const { cfg } = entry;
  if (cfg._armed) {
    if (obeyHand(entry, state, at)) followedAt.set(entry, performance.now());
    return;
  }
  if (state !== "running" || (at === undefined && isAtWork(cfg))) return;
  console.log(`[SYNC] Remote start: ${uid}${at === undefined ? "" : ` at t=${at.phase.toFixed(3)}`}`);
  if (at) cfg._start(at);
  else entry.startFn();
}

/** Has an animation stand, go on or rest where it does so for others. */
export function joinOthers(entry: AnimEntry, state: ArmState, place: RunPlace): void {
  applyRemoteArmSync(entry.uid, "running", place);
  if (state === "paused") applyRemoteArmSync(entry.uid, "paused", place);
  else if (state !== "running") endAnimation(entry);
}

function listenForHits(entry: AnimEntry): void {
  const { el, cfg, uid, scope } = entry;
  const hit = (event: Event) => {
    const { kind = cfg.kind } = { ...(event as CustomEvent<{ kind?: string } | null>).detail };
    const struck = event.target;
    // Hits bubble up. A moon is stopped without its planet.
    const isMeantForOther = struck !== el && struck instanceof Element && animationsOn(struck).length > 0;
    if (kind === cfg.kind && !isMeantForOther) hitAnimation(entry, "this page");
  };
  el.addEventListener("velmora-hit", hit, { signal: scope.signal });
  if (cfg.trig === "osc" && cfg.oscAddr)
    scope.add(oscIn.on(({ address }) => address === cfg.oscAddr && hitAnimation(entry, "all pages")));
  if (cfg.trig !== "midi") return;
  const spec = parseMidiSpec(cfg.astArgs.find(({ type }) => type === "midi")?.value);
  if (!spec) console.warn(`[trig:midi] ${uid}: needs midi:<note|cc|pc><number>[@channel]`);
  else {
    const press = ({ kind, num, ch, type }: MidiInMessage) => {
      const isMeant = kind === spec.kind && num === spec.num && (spec.ch === null || ch === spec.ch);
      const isDone = performance.now() - lastFollowed(entry) < SAME_PRESS_MS;
      if (isMeant && !isDone) hitAnimation(entry, type === "midi_in" ? "all pages" : "this page");
    };
    scope.add(onMidiPress(press));
    if (hasMidi()) void openWebMidi();
  }
}

onRegistered((entry) => {
  if (entry.cfg._armed) listenForHits(entry);
});
onMessage("arm_sync", ({ uid, state, resumeT, startT, dir, round, step }) => {
  // A start at 0 is one from the beginning, wherever that is.
  const phase = resumeT ?? (startT || undefined);
  const counts = { direction: dir ?? undefined, round: round ?? undefined, step: step ?? undefined };
  applyRemoteArmSync(uid, state, phase === undefined ? undefined : { phase, ...counts });
});
publish({
  _applyRemoteArmSync: (uid: string, state: "running" | "paused", { resumeT }: { resumeT?: number } = {}) =>
    applyRemoteArmSync(uid, state, resumeT === undefined ? undefined : { phase: resumeT }),
});
