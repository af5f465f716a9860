/*
 * Makes the preset engine for one sort of target, pads or faders. A recall reads the positions,
 * fixes a time, moves this page and then tells the room. Words from the room go through the same
 * admission, which drops a cue already done and pads that the recall order doesn't let through.
 * Times are kept in two clocks: the room's for messages, order and hands, the page's own for
 * glides, with `ownTimeOf` and `roomTimeOf` between them. Sequences run on top and come back here
 * for each step.
 */
import type { Message } from "../../../common/messages.ts";
import { notePlace } from "../../control/roomPlaces.ts";
import { during, happening, isBy } from "../../core/happening.ts";
import { onMessage } from "../../core/room.ts";
import { announce } from "../../core/windowEvents.ts";
import { onProject } from "../../state/projectLife.ts";
import { eventNow, isFirst } from "../../transport/jumps/eventIdentity.ts";
import { hereAt, onRoomClockMoved, ownTimeOf, roomNow, roomTimeOf } from "../../transport/room/roomNow.ts";
import { asOf, dueAt, tellRoom } from "../../transport/room/tellRoom.ts";
import { lastInHand } from "../hands.ts";
import { deleteByKind, getByKind, listByKind, saveByKind } from "../items/itemEdits.ts";
import type { RecallOptions } from "./recallOptions.ts";
import { makeRecallOrder } from "./recallOrder.ts";
import { secondsOf } from "./sequenceRules.ts";
import { makeSharedSequences } from "./sharedSequences.ts";
import { onlyOf, type Positions, type PresetTarget, readPositions } from "./target.ts";
import { type Motion, makeTweens } from "./tweens.ts";

const USUAL_EASE = "easeInOutSine";

export type Presets = ReturnType<typeof makePresets>;

/** Keeps where pads or faders are, and takes everybody's there again: at once, gliding, or one after the other. */
export function makePresets<Place>(target: PresetTarget<Place>) {
  const { label, events, kinds } = target;
  // Any target not named "xy" speaks through the other message type.
  const type = target.name === "xy" ? "xy_preset_sync" : "o2p_preset_sync";
  // `free` is declared further down and hoisted. The glides get it so that they too leave out what
  // a hand has taken.
  const tweens = makeTweens(target, free);
  const order = makeRecallOrder();
  const sequences = makeSharedSequences(target, {
    usualEase: USUAL_EASE,
    halt: (at, isSequence) => tweens.haltAll(ownTimeOf(at), isSequence),
    gliding: () => [...tweens.running.keys()],
    // One step of a sequence. It moves this page and answers where things will rest, leaving out
    // what hands hold. With `own: true` it skips the check for cues already done, which would stop
    // a loop from recalling the same preset twice.
    recall({ preset: name, positions, dur, ease }, from) {
      const at = dueAt();
      admitAndMove({ name, dur, ease, positions, own: true }, at, from);
      tellRecalled(name, dur);
      return target.rests(free(positions, ownTimeOf(at)));
    },
  });

  function tell(what: string, detail: object): void {
    announce(`${events}:${what}`, detail);
  }

  function save(name: unknown, only?: unknown): boolean {
    if (!name) return complain("savePreset: name required");
    const filter = only ? String(only) : null;
    const positions = target.capture(filter ?? undefined);
    // An empty capture is refused before saving, so it can't replace a preset of that name with
    // nothing.
    if (Object.keys(positions).length === 0) return complain("savePreset: there is nothing to keep");
    saveByKind(kinds.preset, String(name), { ...positions, _meta: { savedAt: Date.now(), filter } });
    tell("presetSaved", { name: String(name), positions });
    return true;
  }

  function recall(name: unknown, options: RecallOptions = {}): boolean {
    const positions = getByKind(kinds.preset, String(name))?.data;
    if (!positions) return complain(`Preset "${name}" not found`);
    moveEverybody(String(name), positions, options);
    // Told and answered with `true` once the preset is found, even if the move itself turned out
    // to be done already.
    tellRecalled(String(name), secondsOf(options.dur) ?? 0);
    return true;
  }

  function tellRecalled(name: string, dur: number): void {
    console.log(`${label} Recalled preset "${name}" ${dur > 0 ? `(tween ${dur}s)` : "(instant)"}`);
    tell("presetRecalled", { name, dur });
  }

  /** Moves everybody's pads or faders to a preset. The room's word of it comes back to nobody who has said it. */
  function moveEverybody(name: string, to: unknown, options: RecallOptions): void {
    const { handles, _remote = false } = options;
    // What a cue does, every page does by itself.
    const own = !isBy("score");
    // The handles are filtered by id across all pads: `["b"]` keeps b of each pad that has one.
    const all = readPositions(to, target.readPlace);
    const positions = handles ? onlyOf(all, (id) => handles.includes(id)) : all;
    const said = {
      action: "recall",
      name,
      dur: secondsOf(options.dur) ?? 0,
      ease: options.ease ?? USUAL_EASE,
      positions,
      rests: target.rests(positions),
      own,
    } as const;
    // Fixed once, so that this page and the message start the glide from the same moment.
    const at = dueAt();
    // A performer's recall keeps the event at hand. The score's gets one made for this passage, by
    // which other pages recognise their own copy.
    during({ event: own ? happening().event : eventNow(name) }, () => {
      // The move comes first, since its answer decides on the sending. What another page has
      // already told, or what came from outside, isn't sent again.
      if (admitAndMove(said, at) && !_remote) asOf(at, () => tellRoom(type, said));
    });
  }

  type Said = Pick<Message<"xy_preset_sync">, "name" | "dur" | "ease" | "positions" | "rests" | "own">;

  /** Answers whether it is news. */
  function admitAndMove(said: Said, at: number, from?: Positions<Place>): boolean {
    const { name, dur, ease, own = false } = said;
    const positions = readPositions(said.positions, target.readPlace);
    // Name, duration, ease and positions make up the key, so two pages that meet the same cue
    // arrive at the same text and the second is turned away. A performer's recall isn't looked up
    // at all: the same preset twice is two wishes.
    if (!own && !isFirst(`${type} ${JSON.stringify([name, dur, ease, positions])}`)) return false;
    // Pads that the order doesn't admit for this time are left out. The word still counts as news,
    // even if none remains.
    const moved = order.admit(Object.keys(positions), at);
    const to = Object.fromEntries(Object.entries(positions).filter(([uid]) => moved.includes(uid)));
    noteAbsent(said.rests, Object.keys(to));
    move(to, { dur: dur ?? 0, ease, startTime: ownTimeOf(at), from });
    return true;
  }

  /** Notes where things are that stand on another page of the score: they are there once that page is turned to. */
  function noteAbsent(rests: Said["rests"] = {}, moved: readonly string[]): void {
    const kind = target.name;
    for (const [uid, { t, p, handles = {} }] of Object.entries(rests)) {
      // An entry with `t` is noted whatever moved. One with handles is noted only if its uid was
      // admitted, so an outdated recall can't overwrite a newer place.
      if (t !== undefined) notePlace({ kind, uid, t, p });
      else if (moved.includes(uid))
        for (const [handleId, place] of Object.entries(handles)) notePlace({ kind, uid, handleId, ...place });
    }
  }

  function move(to: Positions<Place>, motion: Motion<Place>): void {
    if (motion.dur > 0) {
      tweens.begin(to, motion);
      return;
    }
    // A glide still running would carry the pads off again at the next frame, so it is halted
    // before they are placed.
    tweens.halt(Object.keys(to), motion.startTime);
    for (const [uid, places] of Object.entries(free(to, motion.startTime)))
      if (!target.apply(uid, places)) console.warn(`${label} applyPositions: pad "${uid}" not found`);
    // Called at once, before `move` returns. In a glide it travels with the motion instead.
    motion.onComplete?.();
  }

  /** Leaves out what hands hold, and what they have taken on its way. */
  function free(positions: Positions<Place>, startTime: number): Positions<Place> {
    const since = roomTimeOf(startTime);
    // A handle is free if it was last in hand no later than the start. For a start at 1000, one
    // touched at 900 moves and one touched at 1100 stays. What has no handle name can't be held
    // and is kept.
    return onlyOf(positions, (id, uid) => {
      const handle = target.nameOf(uid, id);
      return !handle || lastInHand(handle) <= since;
    });
  }

  function hearRoom(said: Message<typeof type>): void {
    const { action, name, dur, rests = {} } = said;
    // A word without a time counts as said now. A time ahead of the room's clock is brought back
    // to now, so nothing is dated in the future.
    const at = Math.min(hereAt(said.at ?? roomNow()), roomNow());
    if (action === "play") sequences.hearPlay(said);
    else if (action === "stop") {
      noteAbsent(rests, Object.keys(rests));
      sequences.hearStop(said, at);
      // To a hair, also where a step had begun in between.
      const stopped = readPositions(said.positions, target.readPlace);
      // Read after `hearStop`, which may have ended glides. Those still running are left alone,
      // and the rest are put where the sender says they stopped.
      const resting = Object.entries(stopped).filter(([uid]) => !tweens.running.has(uid));
      for (const [uid, places] of Object.entries(free(Object.fromEntries(resting), ownTimeOf(at))))
        target.apply(uid, places);
    } else if (said.positions && admitAndMove(said, at))
      console.log(`${label} Remote recall "${name}" ${dur ? `(tween ${dur}s)` : "(instant)"}`);
  }

  // Only a preset that was really there is announced as deleted. Sequences go without an event.
  function remove(kind: string, name: string): boolean {
    const isGone = deleteByKind(kind, name);
    if (isGone && kind === kinds.preset) {
      console.log(`${label} Deleted preset "${name}"`);
      tell("presetDeleted", { name });
    }
    return isGone;
  }

  // Answers `false` so that a caller can complain and return in one line.
  function complain(problem: string): false {
    console.warn(`${label} ${problem}`);
    return false;
  }

  onMessage(type, hearRoom);
  // Admitted times are in the room's clock and have to move along when it is set anew, or later
  // recalls would be compared with the wrong times.
  onRoomClockMoved(order.shift);
  onProject("opening", order.forget);

  return {
    name: target.name,
    events,
    kinds,
    /** Called when a sequence begins or ends. */
    onPlaying: sequences.onPlaying,
    save,
    recall,
    moveEverybody,
    // Wrapped so that an argument from a script can't reach the filter of `target.capture`.
    capture: () => target.capture(),
    delete: (name: string) => remove(kinds.preset, name),
    list: () => listByKind(kinds.preset),
    get: (name: string) => getByKind(kinds.preset, name)?.data ?? null,
    /** Moves pads or faders on this page alone. */
    tweenTo(
      positions: unknown,
      { dur = 1, ease = USUAL_EASE, handles, onComplete }: TweenOptions = {},
    ): void {
      // Goes straight to `move`, past the order, the cue check and the room. Hands are still
      // respected, and a duration that can't be read becomes 1 s.
      const to = readPositions(positions, target.readPlace);
      const motion = { dur: secondsOf(dur) ?? 1, ease, startTime: performance.now(), onComplete };
      move(handles ? onlyOf(to, (id) => handles.includes(id)) : to, motion);
    },
    stopAllTweens: tweens.haltAll,
    runningTweens: tweens.running,
    defineSequence(name: unknown, steps: unknown, { loop = false }: { loop?: unknown } = {}): boolean {
      if (!name || !Array.isArray(steps)) return complain("defineSequence: name and steps array required");
      // The steps are kept as given. Beyond being an array, nothing about them is checked here.
      saveByKind(kinds.sequence, String(name), { steps, loop });
      return true;
    },
    deleteSequence: (name: string) => remove(kinds.sequence, name),
    listSequences: () => listByKind(kinds.sequence),
    getSequence: (name: string) => getByKind(kinds.sequence, name)?.data ?? null,
    playSequence: sequences.play,
    stopSequence: sequences.stop,
    getActiveSequence: sequences.playing,
  };
}

interface TweenOptions extends Pick<RecallOptions, "dur" | "ease" | "handles"> {
  readonly onComplete?: () => void;
}
