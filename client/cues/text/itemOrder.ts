type Random = () => number;

/** How many passes are drawn where there is no end; after these, they begin anew. */
const DRAWN_PASSES = 100;

/** The indices of some items in a random order, for each pass anew, in one list. */
export function generateShuffledSequence(
  itemCount: number,
  loopCount: number,
  random: Random = Math.random,
): number[] {
  const passes = loopCount === Number.POSITIVE_INFINITY ? DRAWN_PASSES : Math.max(0, loopCount);
  return Array.from({ length: passes }, () => shuffle(itemCount, random)).flat();
}

function shuffle(count: number, random: Random): number[] {
  const order = Array.from({ length: count }, (_, index) => index);
  for (let last = count - 1; last > 0; last--) {
    const other = Math.floor(random() * (last + 1));
    [order[last], order[other]] = [order[other]!, order[last]!];
  }
  return order;
}

/** What one screen of many has drawn by chance, for all to show. */
export interface TextChoice {
  readonly index: number | null;
  readonly sequence: readonly number[] | null;
}

export const NO_CHOICE: TextChoice = { index: null, sequence: null };

/** Whether a choice from elsewhere names nothing but items that this screen has: files may differ for a moment. */
export function fits({ index, sequence }: TextChoice, itemCount: number): boolean {
  return [index ?? [], sequence ?? []]
    .flat()
    .every((item) => Number.isInteger(item) && item >= 0 && item < itemCount);
}

export function isSame(one: TextChoice, other: TextChoice): boolean {
  return one.index === other.index && String(one.sequence) === String(other.sequence);
}
