import { bindParam } from "../client/control/paramBinding.ts";
import { publishSignal } from "../client/control/publishSignal.ts";

/** A full stage: 100 movers publish three values in each of 60 frames a second, and a cue follows each mover. */
const MOVERS = 100;
const FRAMES_PER_SECOND = 60;
const SECONDS = 10;
export const VALUES = MOVERS * 3 * FRAMES_PER_SECOND * SECONDS;

const wallClock = performance.now.bind(performance);
let stageTime = wallClock();
/** The page's clock runs by frames here, so that ten seconds on stage pass at once. */
performance.now = () => stageTime;

const uids = Array.from({ length: MOVERS }, (_, mover) => `mover${mover}`);
let heard = 0;
for (const source of uids) {
  bindParam({ type: "signalRef", source, channel: "t", range: [90, 2000] }, (value) => {
    heard += value;
  });
}

/** Milliseconds of work that the ten seconds took. */
export function publishAll(): number {
  const channels = { t: 0, x: 0, y: 0 };
  return time((frame) => {
    stageTime += 1000 / FRAMES_PER_SECOND;
    for (const uid of uids) {
      channels.t = frame / 601;
      channels.x = frame / 602;
      channels.y = frame / 603;
      publishSignal("o2p", uid, channels);
    }
  });
}

/** The same values kept in a plain map, and the same cues called by hand. */
export function keepAll(): number {
  const paths = uids.map((uid) => [`${uid}.t`, `${uid}.x`, `${uid}.y`] as const);
  const values = new Map<string, number>();
  return time((frame) => {
    for (const [t, x, y] of paths) {
      values.set(t, frame / 601);
      heard += values.get(t)!;
      values.set(x, frame / 602);
      values.set(y, frame / 603);
    }
  });
}

/** Proof that the cues were called. */
export function heardAnything(): boolean {
  return heard > 0;
}

function time(runFrame: (frame: number) => void): number {
  const start = wallClock();
  for (let frame = 1; frame <= FRAMES_PER_SECOND * SECONDS; frame++) runFrame(frame);
  return wallClock() - start;
}
