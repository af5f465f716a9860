/** Runs one piece of work at a time for each key, in the order of the calls. */
export type TakingTurns = <Result>(key: string, work: () => Promise<Result>) => Promise<Result>;

export function makeTurns(): TakingTurns {
  const last = new Map<string, Promise<unknown>>();
  return (key, work) => {
    const turn = (last.get(key) ?? Promise.resolve()).then(work);
    const settled = turn
      .catch(() => {})
      .then(() => {
        if (last.get(key) === settled) last.delete(key);
      });
    last.set(key, settled);
    return turn;
  };
}
