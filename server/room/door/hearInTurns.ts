/** Ms of the room's time that one page may take while others wait. */
const LONGEST = 1;

/** A connection that can be left unread for a while. */
interface Source {
  pause(): void;
  resume(): void;
}

/**
 * Does the work that one page causes, in its order. A page that says more than the room can hear in its turn
 * waits with the rest, and is not read meanwhile: the clock of the others must not stand still.
 */
export function hearInTurns(source: Source): (work: () => void) => void {
  let waiting: (() => void)[] = [];
  let turnEnds = 0;

  function nextTurn(): void {
    turnEnds = 0;
    if (waiting.length === 0) return;
    begin();
    let done = 0;
    while (done < waiting.length && performance.now() < turnEnds) waiting[done++]?.();
    waiting = waiting.slice(done);
    if (waiting.length === 0) source.resume();
  }

  function begin(): void {
    turnEnds = performance.now() + LONGEST;
    setImmediate(nextTurn);
  }

  return (work) => {
    if (turnEnds === 0) begin();
    if (waiting.length === 0 && performance.now() < turnEnds) {
      work();
      return;
    }
    if (waiting.length === 0) source.pause();
    waiting.push(work);
  };
}
