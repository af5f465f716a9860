/** A sound that may be played, and what it takes to have it ready. */
export interface SoundUse {
  readonly file: string;
  /** While it is decoded. */
  readonly bytes: number;
  /** Milliseconds until it may begin at the earliest; 0 while it plays. */
  readonly inMs: number;
}

/** What begins within this time is ready, whatever it takes. */
export const SOON_MS = 15_000;
/** Bytes of a short sound, which a hand may start at any moment. Ten seconds take this much. */
const SHORT = 4_000_000;
/** Bytes. A tablet gives a page a few hundred megabytes for all that it does. */
const ROOM = 100_000_000;

/** The sounds that are kept ready: what comes soon, then short ones and then the others, as long as there is room. */
export function chooseDecoded(uses: readonly SoundUse[], room = ROOM): Set<string> {
  const rankOf = ({ inMs, bytes }: SoundUse) => (inMs <= SOON_MS ? 0 : bytes <= SHORT ? 1 : 2);
  const inOrder = uses.toSorted((a, b) => rankOf(a) - rankOf(b) || a.inMs - b.inMs);
  const chosen = new Set<string>();
  let taken = 0;
  for (const use of inOrder) {
    taken += use.bytes;
    if (rankOf(use) > 0 && taken > room) break;
    chosen.add(use.file);
  }
  return chosen;
}
