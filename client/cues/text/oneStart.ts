/** Every screen starts a text by itself, as the playhead meets it, and hears of it from the others: within this time. */
const SAME_START_MS = 1000;

type Starter = "this screen" | "the room";

/**
 * Tells the starts of texts from echoes of starts. Whichever comes first, a start of this screen and one of the room
 * are one; two of the room are two, since the server has dropped what is said twice.
 */
export function makeStarts(now: () => number = () => performance.now()) {
  /** By uid. */
  const last = new Map<string, { readonly by: Starter; readonly at: number }>();

  return function isNewStart(uid: string, by: Starter): boolean {
    const time = now();
    for (const [old, { at }] of last) if (time - at >= SAME_START_MS) last.delete(old);
    const before = last.get(uid)?.by;
    if (before === "the room" && by === "this screen") return false;
    last.set(uid, { by, at: time });
    return before === undefined || before === by;
  };
}
