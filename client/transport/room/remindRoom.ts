import type { Message } from "../../../common/messages.ts";
import { makeListeners } from "../../core/listeners.ts";
import { hasReturned } from "../../core/room.ts";
import { geometry } from "../../state/geometry.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { performanceTime } from "../performanceTime.ts";
import { tellRoom } from "./tellRoom.ts";

/**
 * A server that has just been started knows nothing of the concert. The first page to find it again gives the room
 * back its place, so that everybody plays on.
 */

/** A page that stands may have slept, or missed the room's start: one that plays knows better, and goes first. */
const STANDING_MS = 1500;

const reminders = makeListeners("[transport] The room was not reminded of something:");
let waiting: ReturnType<typeof setTimeout> | undefined;
/** Said, but the room may have spoken before it heard. */
let isSaid = false;

/** Called by the page that reminds the room, for what else the server should know. */
export const onRemind = reminders.add;

/** Answers whether the room has still to be reminded; until then its word leads nobody. */
export function awaitsReminder({ state, isInitialSync }: Message<"sync">): boolean {
  const isVeteran = project._projectLoaded && geometry.scoreWidth > 0 && !hasReturned();
  if (isInitialSync || !state?.isNew) callOff();
  if (isInitialSync && state?.isNew && isVeteran) {
    if (transport.isPlaying) remind();
    else waiting = setTimeout(remind, STANDING_MS);
    return true;
  }
  return waiting !== undefined || isSaid;
}

function remind(): void {
  callOff();
  const { isPlaying, playheadX, elapsedTime, speedMultiplier } = transport;
  const place = { playheadX, elapsedTime, played: performanceTime() };
  if (isPlaying) tellRoom("play", { ...place, speed: speedMultiplier });
  else tellRoom("jump", place);
  isSaid = true;
  reminders.tell();
}

function callOff(): void {
  clearTimeout(waiting);
  waiting = undefined;
  isSaid = false;
}
