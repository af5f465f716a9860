/** Every screen starts a text by itself, as the playhead meets it, and hears of it from the others: within this time. */
const SAME_START_MS = 1000;
/** A slow network brings the room's word this much later at most. */
const LONGEST_WAY_MS = 15_000;

type Starter = "this screen" | "the room";

/**
 * Tells the starts of texts from echoes of starts, by the moments for which they were meant, however late this screen
 * comes to them or hears of them. Whichever comes first, a start of this screen and one of the room are one; two of the
 * room are two, since the server has dropped what is said twice.
 */
export function makeStarts() {
  /** By uid. Moments are ms of one clock. */
  const last = new Map<string, { readonly by: Starter; readonly moment: number }>();

  function isNewStart(uid: string, by: Starter, moment: number): boolean {
    // What lies far ahead is of another server's clock.
    for (const [old, start] of last) if (Math.abs(moment - start.moment) >= LONGEST_WAY_MS) last.delete(old);
    const before = last.get(uid);
    const isSame = before !== undefined && before.by !== by && moment - before.moment < SAME_START_MS;
    if (isSame && by === "this screen") return false;
    last.set(uid, { by, moment: Math.max(moment, before?.moment ?? moment) });
    return !isSame;
  }

  return Object.assign(isNewStart, {
    /** It has been taken away since, so that the next start is none of those before. */
    forget: (uid: string) => void last.delete(uid),
  });
}
