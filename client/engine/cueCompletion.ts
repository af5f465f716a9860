import { publish } from "../core/pageGlobals.ts";
import { makePageEvent } from "../core/windowEvents.ts";

const LONGEST_WAIT_MS = 60_000;

interface CueCompletion {
  readonly id: string;
  readonly type: string;
  /** Milliseconds since the epoch. */
  readonly timestamp: number;
}

const completion = makePageEvent<CueCompletion>("velmora:cueComplete");

/** Tells extensions and waiting cues that a cue has done its work. */
export function emitCueComplete(id: string, type = "generic"): void {
  completion.tell({ id, type, timestamp: Date.now() });
}

/** Resolves once a cue whose id contains the text has done its work, and after the timeout in any case. */
export function waitForCueComplete(targetId: string, timeout = LONGEST_WAIT_MS): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      leave();
      clearTimeout(timer);
      resolve();
    };
    const leave = completion.on(({ id }) => id.includes(targetId) && finish());
    const timer = setTimeout(finish, timeout);
  });
}

publish({ emitCueComplete });
