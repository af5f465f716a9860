import { type AnimationState, progressAt } from "../../../common/animationProgress.ts";
import { during } from "../../core/happening.ts";
import { onConnect, onMessage, send } from "../../core/room.ts";
import { runAfter } from "../../core/runAfter.ts";
import { onProject } from "../../state/projectLife.ts";
import { joinOthers } from "../arming/arming.ts";
import { isAtWork } from "../course.ts";
import { onRegistered, velmoraAnimRegistry } from "../registry.ts";
import { takeOsc } from "../toggles/toggles.ts";

/** What performers have started, paused and switched before this page came, some of it on elements that are read later. */
let waiting: ReadonlyMap<string, AnimationState> = new Map();
/** Ms that the server's calendar clock is ahead of this page's monotonic one. */
let ahead = 0;

function takeUp(uid: string): void {
  const state = waiting.get(uid);
  const entry = velmoraAnimRegistry[uid];
  if (!state || !entry) return;
  waiting = new Map([...waiting].filter(([other]) => other !== uid));
  const { cfg } = entry;
  // After a short cut of the line it is mostly there already.
  const isThere = cfg._armState === state.state && isAtWork(cfg);
  if (!isThere && (state.state === "running" || state.state === "paused")) {
    const progress = progressAt(state, performance.now() + ahead);
    console.log(`[SYNC] LATE-JOIN: ${uid} -> t=${progress.toFixed(3)}`);
    const { dir: direction, round, step, event = null } = state;
    const place = { phase: progress, direction, round, step };
    const stands = state.state;
    during({ event }, () => joinOthers(entry, stands, place));
  }
  if (state.oscEnabled !== undefined) takeOsc(uid, state.oscEnabled, state.oscColor);
}

onMessage("anim_state_snapshot", ({ animStateMap = {}, now = Date.now() }) => {
  ahead = now - performance.now();
  waiting = new Map(Object.entries(animStateMap));
  console.log(`[SYNC] Late-join snapshot received: ${waiting.size} animations`);
  for (const uid of waiting.keys()) takeUp(uid);
});
onRegistered(({ uid }) => takeUp(uid));

/** The leader's word comes every few seconds, and nobody should see this page wait for it. */
const askLeader = () => void send("anim_pos_request", {});
onConnect(askLeader);

/** The time in ms within which a newcomer has the pages that the room shows. What moves there has begun anew here. */
const JOINING_MS = 3000;
/** The leader's word has to be younger than the beginning of a run. */
const BEGINNING_MS = 200;
/** After so many ms, the leader's word also ends what a stop had ended elsewhere before this page came. */
const ENDING_MS = 600;

let joinedAt = Number.NEGATIVE_INFINITY;
let isAsking = false;

function askOnceBegun(): void {
  if (isAsking) return;
  isAsking = true;
  runAfter(BEGINNING_MS, () => {
    isAsking = false;
    askLeader();
  });
  runAfter(ENDING_MS, askLeader);
}

onProject("playable", () => {
  joinedAt = performance.now();
  askLeader();
  askOnceBegun();
});
onRegistered(() => {
  if (performance.now() - joinedAt < JOINING_MS) askOnceBegun();
});
