import type { Message } from "../../../common/messages.ts";
import { watchFrame } from "../../core/frame.ts";
import { during } from "../../core/happening.ts";
import { onMessage } from "../../core/room.ts";
import { serverClock } from "../../core/serverClock.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { areAnimationsFrozen } from "../animationClock.ts";
import type { AnimCfg } from "../animCfg.ts";
import { applyRemoteArmSync, lastFollowed } from "../arming/arming.ts";
import { carryTo } from "../carried.ts";
import { endAnimation, isAtWork, meetCue, waitsForHand } from "../course.ts";
import { leadership } from "../leadership.ts";
import { type AnimEntry, velmoraAnimRegistry } from "../registry.ts";
import { onResetAll } from "../resets.ts";
import { placeOf } from "../run.ts";
import { takeOsc } from "../toggles/toggles.ts";
import { correct, type Place, placeAfter, toPlace } from "./placeRules.ts";
import type { Positions } from "./showPlaces.ts";

/**
 * Brings the animations of this page to where those of the leading page are. What begins here only later, as on a page
 * that has just come, finds its place by the leader's last word.
 */
interface Word {
  /** In ms of this page's clock. */
  readonly heardAt: number;
  /** When it was true, by the same clock; null for a leader that does not say. */
  readonly at: number | null;
  readonly elapsedTime: number | null;
  /** Runs that are not yet where the leader has them. */
  readonly open: Map<string, Positions[string]>;
}

/** The time in ms within which the leader's next word comes. */
const WORD_MS = 4000;
/** Two pages that are further apart than this, in ms of score time, play different cues. */
const SAME_PLACE_MS = 300;
/** A cue or a hand may start a run here so long before it does on the leader's page. */
const SAME_MOMENT_MS = 50;

/** The time in ms within which the leader hears of what others have switched or put back. */
const HEARD_MS = 500;

let word: Word | null = null;
/** When everything went back to its start, in ms of this page's clock. */
let resetAt = Number.NEGATIVE_INFINITY;

function hear({ positions, project: of, at, elapsedTime }: Message<"anim_pos_sync">): void {
  // It can reach the page that has just taken the lead.
  if (leadership.isLeader() || (of !== undefined && of !== project.currentProject)) {
    word = null;
    return;
  }
  const saidAt = at ? serverClock.toLocal(at) : null;
  // What ran before a rewind is not to begin anew by it.
  if ((saidAt ?? performance.now()) < resetAt + HEARD_MS) return;
  word = {
    heardAt: performance.now(),
    at: saidAt,
    elapsedTime: elapsedTime ?? null,
    open: new Map(Object.entries(positions)),
  };
}

watchFrame("animations", ({ now }) => {
  if (!word || word.open.size === 0 || areAnimationsFrozen()) return;
  if (leadership.isLeader() || now - word.heardAt > WORD_MS) word.open.clear();
  for (const [uid, position] of word.open) {
    const entry = velmoraAnimRegistry[uid];
    if (entry && follow(entry, position, word, now)) word.open.delete(uid);
  }
});

/** Whether the leader stood in the score where this page stands now: then what ran there belongs here as well. */
function isWhereItWas({ at, elapsedTime }: Word, now: number): boolean {
  if (at === null || elapsedTime === null) return false;
  const played = transport.isPlaying ? (now - at) * transport.speedMultiplier : 0;
  return Math.abs(elapsedTime + played - transport.elapsedTime) < SAME_PLACE_MS;
}

/** Brings an animation to where the leader has it. Answers whether that is done. */
function follow(entry: AnimEntry, position: Positions[string], said: Word, now: number): boolean {
  const { cfg, uid } = entry;
  const { speed, oscEnabled, oscColor, isOver, armed = null } = position;
  const hasBegunSince = said.at !== null && cfg._begunAt > said.at - SAME_MOMENT_MS;
  const begunAt = Math.max(cfg._begunAt, lastFollowed(entry));
  const isUnheard = isOver && said.at !== null && begunAt > said.at - HEARD_MS;
  if (armed !== null) {
    if (!cfg.sync || !isWhereItWas(said, now)) return cfg._armState !== "registered";
    // Performers had it in hand, and the playhead has taken it back, before this page came.
    if (isOver && !isUnheard && cfg._armed && !waitsForHand(cfg)) cfg._reset();
    // Its cue had gone by before this page came.
    if (armed && cfg._armState === "registered") meetCue(entry);
    return true;
  }
  if (hasBegunSince || isUnheard) return true;
  if (!isOver && (!cfg.sync || (cfg._armed && cfg._armState !== "running"))) return true;
  const isOlder = said.at !== null && (cfg.tunedAt ?? Number.NEGATIVE_INFINITY) > said.at - HEARD_MS;
  // Of no use to correct what runs at another speed.
  if (speed && !isOlder) cfg.speedMultiplier = speed;
  if (typeof oscEnabled === "boolean" && !isOlder) takeOsc(uid, oscEnabled, oscColor, false);
  const leading = placeAfter(toPlace(position), said.at === null ? 0 : (now - said.at) / 1000);
  if (!leading) return true;
  if (cfg._anim) {
    if (isOver) endAt(leading, entry);
    else if (isAtWork(cfg) && !entry._observerPaused) bringTo(leading, cfg);
    return true;
  }
  // Its cue had gone by before this page came.
  if (cfg.sync && isWhereItWas(said, now)) {
    if (entry.trig !== "auto") meetCue(entry);
    during({ event: position.event ?? null }, () => applyRemoteArmSync(uid, "running", leading));
  }
  return false;
}

/** Ends an animation where the leader has it, or where it is if each page moves it for itself. */
function endAt(place: Place, entry: AnimEntry): void {
  if (entry.cfg.sync) carryTo(entry.cfg, place);
  endAnimation(entry);
}

function bringTo(leading: Place, cfg: AnimCfg): void {
  const { _anim: run } = cfg;
  const own = placeOf(run);
  if (!own || !run || run.kind === "bound") return;
  const correction = correct(own, leading);
  if (correction.type === "shift") run.shift(correction.seconds);
  if (correction.type === "jump") carryTo(cfg, correction.to);
}

onMessage("anim_pos_sync", hear);
onResetAll(() => {
  word = null;
  resetAt = performance.now();
});
