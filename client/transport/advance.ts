import { noteSkip } from "../core/answerRoom.ts";
import { type FrameTime, holdFramesWhile, restartFrameTime, runFrame, watchFrame } from "../core/frame.ts";
import { ofItself } from "../core/happening.ts";
import { publishState } from "../core/pageGlobals.ts";
import { stayAwake } from "../core/stillness.ts";
import { referenceWidth } from "../state/geometry.ts";
import { placeAfter } from "../state/scoreDirection.ts";
import { transport } from "../state/transport.ts";
import { adoptRoomPosition, movePlayhead, onRelocate, type Relocation, relocate } from "./jumps/relocate.ts";
import { announceJump } from "./playback.ts";
import { echoGuard } from "./room/echoGuard.ts";
import { isElsewhere, makeUpForDrift } from "./room/makeUpForDrift.ts";
import { roomPosition } from "./room/roomClock.ts";
import { roomTimeOf } from "./room/roomNow.ts";
import { isStandstill, isWaking, wake } from "./waking.ts";

/** Beyond this share of the score, a page is not a little late but somewhere else. */
const TELEPORT_SHARE = 0.02;
let isCatchingUp = false;
/** Score time for which the page has waited for the room's word since it woke. */
let waited = 0;
/** Score time that this page has missed since it was too busy to draw, and is still to play. */
let missed = 0;
let jumps = 0;
/** The jump to where the others may be after this page's sleep, as long as nobody has said where they are. */
let guess: Relocation | null = null;
/** A page that has played on for so many seconds from a guessed place stays there. */
const GUESS_HOLDS_AFTER = 30;

/** Lets the next step go to where the room is. So does the first one after a standstill. */
export function catchUp(): void {
  isCatchingUp = true;
}

/** Goes back to where this page has left off, and has it play what the room has played since, in ms of score time. */
export async function playMissedFrom(x: number, scoreMs: number): Promise<void> {
  relocate({ x, cause: "room clock" });
  restartFrameTime();
  missed = scoreMs;
  // The first frame sees what lies where and the second passes that, before the screen shows either.
  await runFrame(performance.now());
  await runFrame(performance.now());
}

/** Takes the page back to where it fell asleep, if nobody else was awake. To be called before it reminds the room. */
export function takeBackGuess(): void {
  if (!guess) return;
  const played = Math.abs(transport.playheadX - guess.x);
  const most = Math.abs(placeIn(scoreMsIn(GUESS_HOLDS_AFTER)) - transport.playheadX);
  if (played < most) relocate({ x: guess.from, cause: "room clock" });
}

function advance(time: FrameTime): void | Promise<void> {
  if (transport.isPlaying) stayAwake();
  isCatchingUp ||= time.dt === 0 || transport._isTeleporting;
  if (!transport.isPlaying) forgetSleep();
  if (!isMoving() || time.dt <= 0) return;
  return isStandstill(time.dt * 1000) ? advanceAfterStandstill(time) : playOn(time);
}

const isMoving = () =>
  transport.isPlaying && !transport._isTeleporting && referenceWidth() > 0 && transport.duration > 0;

async function advanceAfterStandstill(time: FrameTime): Promise<void> {
  const before = jumps;
  const hasSlept = await wake(time.dt * 1000, time.now);
  // Meanwhile the room may have been heard.
  if (!isMoving() || jumps !== before) return;
  if (!hasSlept) {
    missed += scoreMsIn(time.dt);
    return;
  }
  catchUp();
  const slept = scoreMsIn(time.dt);
  const lastHeard = roomTimeOf(time.now - time.dt * 1000);
  // Where nobody was awake, the score goes on here and takes the room along. Else what it missed has sounded elsewhere.
  if (ofItself(() => announceJump({ source: "restore", lastHeard }))) waited = slept;
  else guessPlace(slept);
}

/** Moves the playhead on by one frame, and gently toward where the room is. */
function playOn({ now, dt }: FrameTime): void {
  const width = referenceWidth();
  const unitsPerMs = width / transport.duration;
  const stepMs = scoreMsIn(dt);
  if (isWaking(now)) {
    if (missed !== 0) missed += stepMs;
    else {
      noteSkip();
      waited += stepMs;
    }
    return;
  }
  if (missed !== 0) {
    playMissed(roomPosition(now) ?? placeIn(missed + stepMs));
    return;
  }
  const late = waited;
  waited = 0;
  const x = placeIn(stepMs);

  const target = echoGuard.isUp() ? null : roomPosition(now);
  if (target === null) {
    // The line has died in the sleep.
    if (late !== 0) guessPlace(late + stepMs);
    else movePlayhead(x);
    return;
  }
  guess = null;
  if (isCatchingUp) {
    isCatchingUp = false;
    adoptRoomPosition(target, "room clock");
    return;
  }
  const drift = target - Math.min(Math.max(x, 0), width);
  if (isElsewhere(drift / unitsPerMs, TELEPORT_SHARE, transport.duration)) {
    const { from } = relocate({ x: target, cause: "room clock" });
    console.log(`[RAF] TELEPORT: drift=${drift.toFixed(1)}px, ${from.toFixed(1)} -> ${target.toFixed(1)}`);
    return;
  }
  movePlayhead(x + makeUpForDrift(drift / unitsPerMs, stepMs, dt) * unitsPerMs);
}

/** Goes to where the others may be after a sleep of so much score time. */
function guessPlace(ms: number): void {
  guess = relocate({ x: placeIn(ms), cause: "room clock" });
}

function forgetSleep(): void {
  waited = missed = 0;
  guess = null;
}

/** Plays what lies between here and where the room is by now, unless that has turned back meanwhile. */
function playMissed(x: number): void {
  const isAhead = (placeIn(missed) - transport.playheadX) * (x - transport.playheadX) >= 0;
  missed = 0;
  if (isAhead) movePlayhead(x);
  else relocate({ x, cause: "room clock" });
}

const scoreMsIn = (seconds: number) => seconds * 1000 * (transport.speedMultiplier || 1);

/** Where playing on for so much score time leads, in world units. */
function placeIn(ms: number): number {
  return placeAfter(transport.playheadX, (ms * referenceWidth()) / transport.duration);
}

onRelocate(() => {
  jumps++;
  forgetSleep();
});
holdFramesWhile(() => transport.isSeeking);
watchFrame("advance", advance);
publishState({ pixelsPerSecond: { get: () => (referenceWidth() / transport.duration) * 1000 } });
