import { makeTurns } from "../takingTurns.ts";

export interface JoinedSaves {
  /** Resolves when what memory holds now is on the disk; rejects when that save failed. */
  request(project: string): Promise<void>;
  /** Runs what waits or failed at once. */
  flush(): Promise<void>;
}

export interface SaveTimes {
  /** Milliseconds in which further changes join a save. */
  readonly join: number;
  /** Milliseconds until a failed save is tried again. */
  readonly retry: number;
}

/** Thrown where a save waits for something that is over after so many ms. */
export class SaveAwaits extends Error {
  readonly ms: number;

  constructor(message: string, ms: number) {
    super(message);
    this.ms = ms;
  }
}

/** One save at a time for each project; changes that come while it waits to start share it. */
export function joinSaves(save: (project: string) => Promise<void>, times: SaveTimes): JoinedSaves {
  const turns = makeTurns();
  const waiting = new Map<string, { saved: Promise<void>; start: () => void }>();
  const failed = new Map<string, NodeJS.Timeout>();

  function request(project: string): Promise<void> {
    const present = waiting.get(project);
    if (present) return present.saved;
    clearTimeout(failed.get(project));
    failed.delete(project);
    let start = () => {};
    const due = new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, times.join);
      start = () => {
        clearTimeout(timer);
        resolve();
      };
    });
    const saved = turns.take(project, async () => {
      await due;
      waiting.delete(project);
      return save(project);
    });
    saved.catch((error: unknown) => {
      const ms = error instanceof SaveAwaits ? Math.min(error.ms, times.retry) : times.retry;
      failed.set(project, setTimeout(retry, ms, project).unref());
    });
    waiting.set(project, { saved, start });
    return saved;
  }

  function retry(project: string): void {
    request(project).catch(() => {});
  }

  async function flush(): Promise<void> {
    for (const project of [...failed.keys()]) retry(project);
    for (const { start } of waiting.values()) start();
    await turns.ended();
  }

  return { request, flush };
}
