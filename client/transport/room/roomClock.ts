import { positionAt, scoreTimeAt } from "../../../common/scoreTime.ts";
import { isTransportIsolated, onMessage } from "../../core/room.ts";
import { serverClock } from "../../core/serverClock.ts";
import { transport } from "../../state/transport.ts";
import { scoreSpan } from "../jumps/relocate.ts";

/** The room's last word on where it stands. Instants in ms of the page's clock. */
interface RoomWord {
  readonly elapsedTime: number;
  readonly speedMultiplier: number;
  readonly saidAt: number;
  /** Somebody has moved the room since the shared clock was last set. */
  readonly moved?: boolean;
}

/** The room speaks four times a second: one that is silent for longer leads nobody. */
const LONGEST_SILENCE_MS = 1000;

let lastWord: RoomWord | null = null;
let heardAt = Number.NEGATIVE_INFINITY;
let wasAlone = true;

/** Whether the room says where this page is to go on. Else it plays on by itself. */
export const isLed = (now = performance.now()): boolean =>
  !isTransportIsolated() && now - heardAt <= LONGEST_SILENCE_MS;

/** Whether this page has played alone since it was last where the room is. */
export const hasBeenAlone = (): boolean => wasAlone;

export function noteTogether(): void {
  wasAlone = false;
}

/**
 * Notes what the room plays, as of now; null when it stands or speaks of another score. Answers whether the shared clock
 * leads again, after somebody had taken the room elsewhere.
 */
export function hearRoom(word: RoomWord | null): boolean {
  const hadMoved = lastWord?.moved === true;
  lastWord = word;
  return hadMoved && word !== null;
}

/** Somebody has taken the room to `x`: a playing room goes on from there, at `speed` if that is another one. */
export function hearRoomMove(x: number, speed?: number): void {
  if (lastWord) heardAt = performance.now();
  expectRoomMove(x, speed);
}

/** This page has just told the room to go to `x`: a playing room goes on from there. */
export function expectRoomMove(x: number, speed = lastWord?.speedMultiplier): void {
  const elapsedTime = scoreTimeAt(x, scoreSpan());
  if (!lastWord || !speed || elapsedTime === undefined) return;
  lastWord = { elapsedTime, speedMultiplier: speed, saidAt: performance.now(), moved: true };
}

/**
 * When the room reaches a score time, or has reached it, in ms of this page's clock; null while it does not play
 * forwards or does not lead this page.
 */
export function roomReaches(scoreMs: number): number | null {
  if (!lastWord || !isLed()) return null;
  const { elapsedTime, speedMultiplier, saidAt, moved } = lastWord;
  if (speedMultiplier <= 0) return null;
  const byWord = saidAt + (scoreMs - elapsedTime) / speedMultiplier;
  return (moved ? null : serverClock.scoreTimeToLocalWall(scoreMs)) ?? byWord;
}

/**
 * Where the room is at this instant, in world units: by the shared clock, or while that is not known by the
 * room's last word and the time since. Null while the room does not lead this page.
 */
export function roomPosition(now: number): number | null {
  if (!lastWord || !isLed(now)) return null;
  const scoreMs =
    (lastWord.moved ? null : serverClock.transportScoreMs(now)) ??
    lastWord.elapsedTime + (now - lastWord.saidAt) * lastWord.speedMultiplier;
  return positionAt(Math.min(Math.max(scoreMs, 0), transport.duration), scoreSpan()) ?? null;
}

onMessage("sync", () => {
  wasAlone ||= !isLed();
  heardAt = performance.now();
});
