import { Allowance } from "../../allowance.ts";

/** Ms of the room's time that one device may take while others wait. */
const LONGEST = 1;

/** A connection that can be left unread for a while. */
interface Source {
  pause(): void;
  resume(): void;
}

export type Turn = ReturnType<typeof openTurn>;

/** Shares out the room's time to one device: whoever opens many pages on it has no more of it than others. */
export function openTurn() {
  let ends = 0;
  /** Does the next piece of work of each page that waits. Answers whether there is more. */
  const waiting = new Set<() => boolean>();

  function begin(): void {
    ends = performance.now() + LONGEST;
    setImmediate(next);
  }

  function next(): void {
    ends = 0;
    if (waiting.size === 0) return;
    begin();
    // A page that has more joins the end of the line, and comes by once more if there is time.
    for (const doOne of waiting) {
      if (performance.now() >= ends) break;
      waiting.delete(doOne);
      if (doOne()) waiting.add(doOne);
    }
  }

  return {
    isOver(): boolean {
      if (ends === 0) begin();
      return performance.now() >= ends;
    },
    wait: (doOne: () => boolean) => void waiting.add(doOne),
  };
}

/**
 * Does the work that one page causes, in its order. A page that says more than the room can hear in its turn, or than the
 * others can take in, waits with the rest, and is not read meanwhile: the clock of the others must not stand still.
 * `bytes` are those that go on to the others, and `tooMuch` hears each time that they have to wait.
 */
export function hearInTurns(
  source: Source,
  turn = openTurn(),
  tooMuch = () => {},
): (work: () => void, bytes?: number) => void {
  const allowance = new Allowance();
  const waiting: (() => void)[] = [];
  let silence: NodeJS.Timeout | undefined;

  function doOne(): boolean {
    waiting.shift()?.();
    goOn();
    return waiting.length > 0;
  }

  function goOn(): void {
    if (waiting.length === 0 && !silence) source.resume();
  }

  function beSilent(ms: number): void {
    source.pause();
    if (silence) return;
    tooMuch();
    silence = setTimeout(() => {
      silence = undefined;
      const more = allowance.silence();
      if (more > 0) beSilent(more);
      else goOn();
    }, ms);
  }

  return (work, bytes) => {
    const ms = bytes === undefined ? 0 : allowance.spend(bytes);
    if (ms > 0) beSilent(ms);
    if (waiting.length === 0 && !turn.isOver()) {
      work();
      return;
    }
    if (waiting.length === 0) source.pause();
    waiting.push(work);
    turn.wait(doOne);
  };
}
