import { isTransportIsolated, onConnect, onMessage, send } from "../../core/room.ts";
import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { onProject } from "../../state/followedProject.ts";
import { project } from "../../state/project.ts";
import { setLeadership } from "../leadership.ts";
import { checkAnimationVisibility } from "../velmoraObserver.ts";
import { type LeadEvent, nextRole, type Role, waitForTurn } from "./leaderRules.ts";
import { showPlaces } from "./showPlaces.ts";

/**
 * One page shows all others where the animations are, and the room knows which. When it goes, is cut off or falls
 * asleep, the room says so within a second, and another one takes over. A device that plays alone leads nobody.
 */
const HEARTBEAT_MS = 3000;
/** A timer that is so late has slept with its page, which could not hear the leader either. */
const LATE_MS = 1000;
/** Of those who begin something this close together, the room lets the first lead. */
const CONTEST_MS = 500;

let role: Role = "new";
let timer: Timer | undefined;
/** When this page has last heard that somebody leads, in ms of its monotonic clock. */
let heardAt = 0;
/** When a performer here has last begun something, until that is surely shown to the others. */
let begunAt = Number.NEGATIVE_INFINITY;

function hear(event: LeadEvent): void {
  const next = nextRole(role, event);
  if (!next) return;
  const before = role;
  role = next;
  if (event === "led") heardAt = performance.now();
  if (next !== "leader") {
    awaitTurn(next);
    if (before === "leader") console.log("[SYNC] Server says another client is leader - stepping down");
  } else if (before !== "leader") {
    if (event === "turn") console.log(`[SYNC] ${reasonToLead(before)}, becoming LEADER`);
    lead();
  }
}

function reasonToLead(before: Exclude<Role, "leader">): string {
  if (before === "new") return "No leader seen since load";
  if (before === "orphan") return "Previous leader stepped down";
  const seconds = ((performance.now() - heardAt) / 1000).toFixed(1);
  return `No broadcast received for ${seconds}s - assuming leader gone`;
}

function awaitTurn(waiting: Exclude<Role, "leader">): void {
  callOff(timer);
  const ms = waitForTurn(waiting, Math.random(), document.hidden);
  const due = performance.now() + ms;
  timer = runAfter(ms, () => {
    if (performance.now() - due > LATE_MS || isTransportIsolated()) awaitTurn(waiting);
    else hear("turn");
  });
}

function lead(): void {
  console.log("[SYNC] This client is now LEADER");
  send("leader_announce", {});
  show();
}

function show(): void {
  // What rests here because nobody sees it may be in sight elsewhere.
  checkAnimationVisibility();
  beat();
}

/** Shows where everything is, even if that is nothing: it is how the others know that somebody leads. */
function beat(): void {
  callOff(timer);
  showPlaces();
  timer = runAfter(HEARTBEAT_MS, beat);
}

/** Shows the others at once what a performer has begun here. */
function takeByHand(): void {
  begunAt = performance.now();
  if (role === "leader") beat();
  else if (!isTransportIsolated()) hear("hand");
}

/** Lets another page lead. Who has begun something at the same moment shows it next. */
function giveWay(): void {
  hear("led");
  if (performance.now() - begunAt > CONTEST_MS) return;
  begunAt = Number.NEGATIVE_INFINITY;
  // What was shown while this page took itself for the leader has gone past it.
  send("anim_pos_request", {});
  runAfter(CONTEST_MS * (1.2 + Math.random() / 2), takeByHand);
}

/** Whether a leader is on the start screen, and shows nothing to those who play. */
function isIdle(shown: string | null | undefined): boolean {
  return shown === null && project.currentProject !== undefined;
}

/** For the score's own view. Others run no animations, and would lead everybody into nothing. */
export function initLeadership(): void {
  setLeadership({
    isLeader: () => role === "leader",
    isFollower: () => role === "follower",
    take: takeByHand,
  });
  onMessage("has_leader", giveWay);
  onMessage("leader_step_down", () => hear("left"));
  onProject("another", () => {
    role = "new";
    awaitTurn(role);
  });
  onMessage("anim_pos_sync", ({ project: shown }) => {
    if (role !== "leader") hear(isIdle(shown) ? "left" : "led");
  });
  // A room that has forgotten everything learns who leads.
  onConnect(() => role === "leader" && beat());
  onMessage("anim_pos_request", () => role === "leader" && show());
  if (document.readyState === "complete") awaitTurn("new");
  else addEventListener("load", () => role === "new" && awaitTurn("new"), { once: true });
}
