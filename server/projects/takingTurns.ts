export interface Turns {
  /** Runs one piece of work at a time for each key, in the order of the calls. */
  take<Result>(key: string, work: () => Promise<Result>): Promise<Result>;
  /** Resolves when all work taken on so far has ended. */
  ended(): Promise<void>;
}

export function makeTurns(): Turns {
  const last = new Map<string, Promise<void>>();
  return {
    take(key, work) {
      const turn = (last.get(key) ?? Promise.resolve()).then(work);
      const end = turn.then(
        () => forget(),
        () => forget(),
      );
      const forget = () => {
        if (last.get(key) === end) last.delete(key);
      };
      last.set(key, end);
      return turn;
    },
    async ended() {
      await Promise.all(last.values());
    },
  };
}
