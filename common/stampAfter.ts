/** A change counts from now on, even where the copy that it replaces comes from a clock that is fast. */
export const stampAfter = (replaced = 0): number => Math.max(Date.now(), replaced + 1);
