import type { Message } from "../../../common/messages.ts";
import { notePlace, onHandPlace } from "../../control/roomPlaces.ts";
import { makeListeners } from "../../core/listeners.ts";
import { onMessage } from "../../core/room.ts";
import { announce } from "../../core/windowEvents.ts";
import { onProject } from "../../state/projectLife.ts";
import { hereAt, onRoomClockMoved, ownTimeOf, roomNow, roomTimeOf } from "../../transport/room/roomNow.ts";
import { asOf, dueAt, tellRoom } from "../../transport/room/tellRoom.ts";
import { deleteByKind, getByKind, listByKind, saveByKind } from "../items/itemEdits.ts";
import { makeRecallOrder } from "./recallOrder.ts";
import { makeSequencePlayer, type Playing } from "./sequencePlayer.ts";
import { expandSteps, passesOf, readSequence, secondsOf } from "./sequenceRules.ts";
import { onlyOf, type Positions, type PresetTarget, readPositions } from "./target.ts";
import { type Motion, makeTweens } from "./tweens.ts";

const USUAL_EASE = "easeInOutSine";

/** As cues, scripts and fields write them. What is left out is as usual. */
export interface RecallOptions {
  /** Seconds; 0 or less is at once. */
  readonly dur?: unknown;
  readonly ease?: unknown;
  /** Only these move. */
  readonly handles?: readonly unknown[] | undefined;
  /** A cue that every page meets does it, and so every page by itself. */
  readonly isEverybodys?: boolean;
  /** The room has said it, and is not told. */
  readonly _remote?: boolean | undefined;
}

export interface PlayOptions extends RecallOptions {
  readonly loop?: unknown;
  /** Twice as fast is 2. */
  readonly speed?: unknown;
}

export type SequenceNews = "sequenceStarted" | "sequenceStopped" | "sequenceComplete";

export type Presets = ReturnType<typeof makePresets>;

/** Keeps where pads or faders are, and takes everybody's there again: at once, gliding, or one after the other. */
export function makePresets<Place>(target: PresetTarget<Place>) {
  const { label, events, kinds } = target;
  const type = target.name === "xy" ? "xy_preset_sync" : "o2p_preset_sync";
  const tweens = makeTweens(target);
  const order = makeRecallOrder();
  const playingChanges = makeListeners<[what: SequenceNews, name: string | undefined]>(
    `${label} Whoever shows what plays failed:`,
  );

  const player = makeSequencePlayer({
    step({ preset, dur, ease }, due, { name, steps, currentStep, loopCount, isEverybodys }) {
      asOf(roomTimeOf(due), () => recall(preset, { dur, ease, isEverybodys }));
      tell("sequenceStep", { name, preset, step: currentStep, total: steps.length, loopCount });
    },
    complete({ name }) {
      console.log(`${label} Sequence "${name}" completed`);
      tellPlaying("sequenceComplete", { name });
    },
  });

  function tell(what: string, detail: object): void {
    announce(`${events}:${what}`, detail);
  }

  function tellPlaying(
    what: SequenceNews,
    detail: { name: string | undefined; [more: string]: unknown },
  ): void {
    tell(what, detail);
    playingChanges.tell(what, detail.name);
  }

  function save(name: unknown, only?: unknown): boolean {
    if (!name) return complain("savePreset: name required");
    const filter = only ? String(only) : null;
    const positions = target.capture(filter ?? undefined);
    if (Object.keys(positions).length === 0) return complain("savePreset: there is nothing to keep");
    saveByKind(kinds.preset, String(name), { ...positions, _meta: { savedAt: Date.now(), filter } });
    tell("presetSaved", { name: String(name), positions });
    return true;
  }

  function recall(name: unknown, options: RecallOptions = {}): boolean {
    const positions = getByKind(kinds.preset, String(name))?.data;
    if (!positions) return complain(`Preset "${name}" not found`);
    moveEverybody(String(name), positions, options);
    const dur = secondsOf(options.dur) ?? 0;
    console.log(`${label} Recalled preset "${name}" ${dur > 0 ? `(tween ${dur}s)` : "(instant)"}`);
    tell("presetRecalled", { name: String(name), dur });
    return true;
  }

  /** Everybody's go there, and the word of it comes back to nobody who has said it. */
  function moveEverybody(name: string, to: unknown, options: RecallOptions): void {
    const { handles, isEverybodys = false, _remote = false } = options;
    const all = readPositions(to, target.readPlace);
    const positions = handles ? onlyOf(all, handles) : all;
    const said = {
      action: "recall",
      name,
      dur: secondsOf(options.dur) ?? 0,
      ease: options.ease ?? USUAL_EASE,
      positions,
      rests: target.rests(positions),
      own: !isEverybodys,
    } as const;
    const at = dueAt();
    if (!admitAndMove(said, at, "here") || _remote) return;
    asOf(at, () => tellRoom(type, said));
  }

  type Said = Pick<Message<"xy_preset_sync">, "name" | "dur" | "ease" | "positions" | "rests" | "own">;

  /** Answers whether it is news. */
  function admitAndMove(said: Said, at: number, from: "here" | "room"): boolean {
    const { name, dur, ease, own = false } = said;
    const positions = readPositions(said.positions, target.readPlace);
    const content = JSON.stringify([name, dur, ease, positions]);
    const moved = order.admit({ content, at, own, from, uids: Object.keys(positions) });
    if (!moved) return false;
    const to = Object.fromEntries(Object.entries(positions).filter(([uid]) => moved.includes(uid)));
    noteAbsent(said.rests, Object.keys(to));
    move(to, { dur: dur ?? 0, ease, startTime: ownTimeOf(at) });
    return true;
  }

  /** What is on another page of the score stands there once that page is turned to. */
  function noteAbsent(rests: Said["rests"] = {}, moved: readonly string[]): void {
    const kind = target.name;
    for (const [uid, { t, handles = {} }] of Object.entries(rests)) {
      if (t !== undefined) notePlace({ kind, uid, t });
      else if (moved.includes(uid))
        for (const [handleId, place] of Object.entries(handles)) notePlace({ kind, uid, handleId, ...place });
    }
  }

  function move(to: Positions<Place>, motion: Motion): void {
    if (motion.dur > 0) {
      tweens.begin(to, motion);
      return;
    }
    tweens.halt(Object.keys(to), motion.startTime);
    for (const [uid, places] of Object.entries(to))
      if (!target.apply(uid, places)) console.warn(`${label} applyPositions: pad "${uid}" not found`);
    motion.onComplete?.();
  }

  function playSequence(name: unknown, options: PlayOptions = {}): boolean {
    const sequence = readSequence(getByKind(kinds.sequence, String(name))?.data);
    if (!sequence) return complain(`Sequence "${name}" not found`);
    stopSequence(options);
    const speed = secondsOf(options.speed) ?? 1;
    const find = (inner: string) => readSequence(getByKind(kinds.sequence, inner)?.data);
    const steps = expandSteps(sequence.steps, find);
    const inTime = (seconds: number) => (speed > 0 ? seconds / speed : seconds);
    const played = {
      name: String(name),
      steps: steps.map((step) => ({ ...step, dur: step.dur === undefined ? undefined : inTime(step.dur) })),
      loop: passesOf(options.loop ?? sequence.loop),
      dur: inTime(secondsOf(options.dur) ?? sequence.defaultDur ?? 1),
      ease: options.ease ?? sequence.defaultEase ?? USUAL_EASE,
      isEverybodys: options.isEverybodys ?? false,
    };
    player.play(played);
    console.log(`${label} Playing sequence "${name}": ${steps.length} steps, ${played.loop} times`);
    tellPlaying("sequenceStarted", { name: played.name, steps: steps.length, loop: played.loop });
    return true;
  }

  /**
   * What a performer stops, stops for all: a sequence that a cue has begun plays on every page, and everybody's pads
   * are on their way.
   */
  function stopSequence({ isEverybodys = false }: Pick<RecallOptions, "isEverybodys"> = {}): void {
    const onTheirWay = [...tweens.running.keys()];
    const stopped = end();
    if (isEverybodys || !(stopped?.isEverybodys || onTheirWay.length > 0)) return;
    const here = Object.entries(target.capture()).filter(([uid]) => onTheirWay.includes(uid));
    const rests = target.rests(Object.fromEntries(here));
    const name = stopped?.isEverybodys ? stopped.name : "";
    tellRoom(type, { action: "stop", name, rests, own: true });
  }

  function end(): Playing | null {
    const stopped = player.stop();
    if (stopped) console.log(`${label} Stopped sequence "${stopped.name}"`);
    tweens.haltAll();
    tellPlaying("sequenceStopped", { name: stopped?.name });
    return stopped;
  }

  function hearRoom(said: Message<typeof type>): void {
    const { action, name, dur, rests = {} } = said;
    const at = Math.min(hereAt(said.at ?? roomNow()), roomNow());
    if (action === "stop") {
      noteAbsent(rests, Object.keys(rests));
      tweens.haltAll(ownTimeOf(at));
      if (player.playing()?.name === name) end();
    } else if (action === "recall" && said.positions && admitAndMove(said, at, "room")) {
      console.log(`${label} Remote recall "${name}" ${dur ? `(tween ${dur}s)` : "(instant)"}`);
    }
  }

  function remove(kind: string, name: string): boolean {
    const isGone = deleteByKind(kind, name);
    if (isGone && kind === kinds.preset) {
      console.log(`${label} Deleted preset "${name}"`);
      tell("presetDeleted", { name });
    }
    return isGone;
  }

  function complain(problem: string): false {
    console.warn(`${label} ${problem}`);
    return false;
  }

  onMessage(type, hearRoom);
  onHandPlace((place) => {
    if (place.kind !== target.name || tweens.running.size === 0) return;
    const taken = target.find(place);
    if (taken) tweens.letGo(...taken);
  });
  onRoomClockMoved(order.shift);
  onProject("opening", order.forget);

  return {
    name: target.name,
    events,
    kinds,
    /** Called when a sequence begins or ends. */
    onPlaying: playingChanges.add,
    save,
    recall,
    moveEverybody,
    capture: () => target.capture(),
    delete: (name: string) => remove(kinds.preset, name),
    list: () => listByKind(kinds.preset),
    get: (name: string) => getByKind(kinds.preset, name)?.data ?? null,
    /** On this page alone. */
    tweenTo(
      positions: unknown,
      { dur = 1, ease = USUAL_EASE, handles, onComplete }: TweenOptions = {},
    ): void {
      const to = readPositions(positions, target.readPlace);
      const motion = { dur: secondsOf(dur) ?? 1, ease, startTime: performance.now(), onComplete };
      move(handles ? onlyOf(to, handles) : to, motion);
    },
    stopAllTweens: tweens.haltAll,
    runningTweens: tweens.running,
    defineSequence(name: unknown, steps: unknown, { loop = false }: { loop?: unknown } = {}): boolean {
      if (!name || !Array.isArray(steps)) return complain("defineSequence: name and steps array required");
      saveByKind(kinds.sequence, String(name), { steps, loop });
      return true;
    },
    deleteSequence: (name: string) => remove(kinds.sequence, name),
    listSequences: () => listByKind(kinds.sequence),
    getSequence: (name: string) => getByKind(kinds.sequence, name)?.data ?? null,
    playSequence,
    stopSequence,
    getActiveSequence: player.playing,
  };
}

interface TweenOptions extends Pick<RecallOptions, "dur" | "ease" | "handles"> {
  readonly onComplete?: () => void;
}
