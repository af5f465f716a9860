import type { Message, MessageFields } from "../../../common/messages.ts";
import { isBy } from "../../core/happening.ts";
import { makeListeners } from "../../core/listeners.ts";
import { comesFromOutside, onMessage } from "../../core/room.ts";
import { serverClock } from "../../core/serverClock.ts";
import { keepUnheard } from "../../core/unheard.ts";
import { announce } from "../../core/windowEvents.ts";
import { onProject } from "../../state/followedProject.ts";
import { hereAt, onRoomClockMoved, roomNow } from "../../transport/room/roomNow.ts";
import { asOf, dueAt, tellRoom } from "../../transport/room/tellRoom.ts";
import { getByKind } from "../items/itemEdits.ts";
import type { PlayOptions, RecallOptions } from "./recallOptions.ts";
import { makeSequencePlayer, type PlayedStep, type Playing } from "./sequencePlayer.ts";
import { expandSteps, passesOf, readSequence, secondsOf } from "./sequenceRules.ts";
import { type Positions, type PresetTarget, readPositions } from "./target.ts";

export type SequenceNews = "sequenceStarted" | "sequenceStopped" | "sequenceComplete";

type Word = MessageFields<"xy_preset_sync">;

interface Moves<Place> {
  /** `from`: where they set out, when that is not where they are. Answers where they come to rest. */
  recall(step: PlayedStep<Place>, from: Positions<Place> | undefined): Word["rests"];
  /** Ends what glides. Of what set out after that moment, only a sequence's own steps are ended. */
  halt(at: number, isSequence: boolean): void;
  /** Pads or groups that glide. */
  gliding(): readonly string[];
  usualEase: string;
}

/** What all pages do at the same cue, they say within this time, in ms. */
const COPY_MS = 1000;

/**
 * Every page plays a sequence by itself, whoever has begun it, and shows that it does: so it goes on when that page
 * leaves, anybody can stop it, and who comes later joins in.
 */
export function makeSharedSequences<Place>(
  target: PresetTarget<Place>,
  { recall, halt, gliding, usualEase }: Moves<Place>,
) {
  const { label, events, kinds } = target;
  const type = target.name === "xy" ? "xy_preset_sync" : "o2p_preset_sync";
  const changes = makeListeners<[what: SequenceNews, name: string | undefined]>(
    `${label} Whoever shows what plays failed:`,
  );
  /** What was played or stopped here last. */
  const unheard = keepUnheard<Word>();
  /** Names the beginning since which the server remembers. */
  let room: string | undefined;
  let isNewRoom = false;
  /** What the room plays, until there is a clock to join it by. */
  let played: Message<"pos_sync_snapshot">["played"] | null = null;

  const player = makeSequencePlayer<Place>({
    step(step, { at, from }, { name, steps, currentStep, loopCount }) {
      asOf(at, () => tellRoom(type, { action: "step", name, rests: recall(step, from) }));
      const { preset } = step;
      announce(`${events}:sequenceStep`, { name, preset, step: currentStep, total: steps.length, loopCount });
    },
    complete({ name }) {
      console.log(`${label} Sequence "${name}" completed`);
      tell("sequenceComplete", { name });
    },
  });

  function tell(what: SequenceNews, detail: { name: string | undefined; [more: string]: unknown }): void {
    announce(`${events}:${what}`, detail);
    changes.tell(what, detail.name);
  }

  function play(name: unknown, options: PlayOptions = {}): boolean {
    const find = (wanted: unknown) => readSequence(getByKind(kinds.sequence, String(wanted))?.data);
    const sequence = find(name);
    if (!sequence) {
      console.warn(`${label} Sequence "${name}" not found`);
      return false;
    }
    const own = !isBy("score");
    const at = dueAt();
    const isMet = !own && !isNews(String(name), at, false);
    if (isMet) return true;
    const speed = secondsOf(options.speed) ?? 1;
    const inTime = (seconds: number) => (speed > 0 ? seconds / speed : seconds);
    const usualDur = secondsOf(options.dur) ?? sequence.defaultDur ?? 1;
    const usual = options.ease ?? sequence.defaultEase ?? usualEase;
    const steps = expandSteps(sequence.steps, find).map(({ preset, dur = usualDur, ease = usual }) => {
      const kept = getByKind(kinds.preset, preset)?.data;
      if (!kept) console.warn(`${label} Preset "${preset}" not found`);
      return { preset, dur: inTime(dur), ease, positions: readPositions(kept, target.readPlace) };
    });
    const loop = passesOf(options.loop ?? sequence.loop);
    stop(options);
    const word = wordOf({ name: String(name), steps, loop });
    if (!options._remote) say({ ...word, at, own });
    begin({ name: String(name), steps, loop, begunAt: at });
    return true;
  }

  function begin(sequence: Pick<Playing<Place>, "name" | "steps" | "loop" | "begunAt">): void {
    const { name, steps, loop } = sequence;
    if (!player.play(sequence)) return;
    console.log(`${label} Playing sequence "${name}": ${steps.length} steps, ${loop} times`);
    tell("sequenceStarted", { name, steps: steps.length, loop });
  }

  /** What a performer stops, stops for all. */
  function stop({ _remote = false }: RecallOptions = {}): void {
    const own = !isBy("score");
    const stopped = player.playing();
    const at = dueAt();
    const uids = [...gliding(), ...(stopped?.steps ?? []).flatMap(({ positions }) => Object.keys(positions))];
    end(at);
    if (_remote || !(stopped || (uids.length > 0 && own))) return;
    const name = stopped?.name ?? "";
    const positions = Object.fromEntries(
      Object.entries(target.capture()).filter(([uid]) => uids.includes(uid)),
    );
    // Pages that all stop at a cue have no need of each other's places.
    const here = { positions, rests: target.rests(positions), own };
    say({ action: "stop", name, at, ...(own && here) });
  }

  function end(at: number): void {
    const stopped = player.stop();
    if (stopped) console.log(`${label} Stopped sequence "${stopped.name}"`);
    halt(at, stopped !== null);
    tell("sequenceStopped", { name: stopped?.name });
  }

  function say(word: Word): void {
    unheard.clear();
    asOf(word.at ?? null, () => unheard.add(word, tellRoom(type, word)));
  }

  /** Of two that begin together, the later one plays; of one that all pages meet at a cue, each page has one. */
  function isNews(name: string, at: number, own: boolean): boolean {
    const here = player.playing();
    return !here || at > here.begunAt + (own || here.name !== name ? 0 : COPY_MS);
  }

  function hearPlay({ name, steps = [], loop, own = false, at }: Word): void {
    const begunAt = Math.min(hereAt(at ?? roomNow()), roomNow());
    if (!isNews(name, begunAt, own)) return;
    unheard.clear();
    if (player.playing()) end(begunAt);
    begin({
      name,
      begunAt,
      loop: loop ?? Number.POSITIVE_INFINITY,
      steps: steps.map(({ preset, dur, ease, positions }) => ({
        preset,
        dur: dur ?? 0,
        ease,
        positions: readPositions(positions, target.readPlace),
      })),
    });
  }

  function hearStop({ name }: Word, at: number): void {
    const here = player.playing();
    if (here?.name === name && here.begunAt <= at) end(at);
    else halt(at, false);
  }

  /** On a new connection: what was done there while this page was away, or here. */
  function catchUp(there: Word | undefined): void {
    const here = player.playing();
    const [untold] = comesFromOutside() ? [] : unheard.all();
    if (untold) say(untold);
    else if (there) hearPlay(there);
    else if (here && isNewRoom) say({ ...wordOf(here), at: here.begunAt });
    else if (here) end(roomNow());
  }

  function takeUp(): void {
    if (!played || !serverClock.isReady()) return;
    const there = played[target.name];
    played = null;
    catchUp(there);
  }

  onMessage("sync", ({ state, isInitialSync }) => {
    if (!isInitialSync) return;
    isNewRoom = room !== undefined && room !== state?.beginning;
    room = state?.beginning;
  });
  onMessage("pos_sync_snapshot", (snapshot) => {
    played = snapshot.played ?? {};
    takeUp();
  });
  onMessage("time_pong", takeUp);
  onRoomClockMoved(player.shift);
  onProject("another", () => {
    unheard.clear();
    if (player.playing()) end(roomNow());
  });

  return { play, stop, hearPlay, hearStop, onPlaying: changes.add, playing: player.playing };
}

function wordOf<Place>({ name, steps, loop }: Pick<Playing<Place>, "name" | "steps" | "loop">): Word {
  return { action: "play", name, steps: [...steps], loop: Number.isFinite(loop) ? loop : null };
}
