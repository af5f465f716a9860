/** Looks once for all who ask meanwhile, such as a whole class. Nobody is told what was so before they asked. */
export function foundForAll<Found>(look: () => Promise<Found>): () => Promise<Found> {
  let last: Promise<unknown> = Promise.resolve();
  let next: Promise<Found> | null = null;

  function begin(): Promise<Found> {
    next = null;
    const found = look();
    last = found.catch(() => {});
    return found;
  }

  return () => {
    next ??= last.then(begin);
    return next;
  };
}
