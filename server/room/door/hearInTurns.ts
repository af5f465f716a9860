import { Allowance } from "../../allowance.ts";

/** Ms of the room's time that one page may take while others wait. */
const LONGEST = 1;

/** A connection that can be left unread for a while. */
interface Source {
  pause(): void;
  resume(): void;
}

/**
 * Does the work that one page causes, in its order. A page that says more than the room can hear in its turn, or than the
 * others can take in, waits with the rest, and is not read meanwhile: the clock of the others must not stand still.
 * `bytes` are those that go on to the others, and `tooMuch` hears each time that they have to wait.
 */
export function hearInTurns(source: Source, tooMuch = () => {}): (work: () => void, bytes?: number) => void {
  const allowance = new Allowance();
  let waiting: (() => void)[] = [];
  let turnEnds = 0;
  let silence: NodeJS.Timeout | undefined;

  function nextTurn(): void {
    turnEnds = 0;
    if (waiting.length === 0) return;
    begin();
    let done = 0;
    while (done < waiting.length && performance.now() < turnEnds) waiting[done++]?.();
    waiting = waiting.slice(done);
    goOn();
  }

  function begin(): void {
    turnEnds = performance.now() + LONGEST;
    setImmediate(nextTurn);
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

  return (work, bytes = 0) => {
    const ms = bytes > 0 ? allowance.spend(bytes) : 0;
    if (ms > 0) beSilent(ms);
    if (turnEnds === 0) begin();
    if (waiting.length === 0 && performance.now() < turnEnds) {
      work();
      return;
    }
    if (waiting.length === 0) source.pause();
    waiting.push(work);
  };
}
