import { publish } from "../core/pageGlobals.ts";
import { announce } from "../core/windowEvents.ts";

const EVENT = "velmora:cueComplete";
const LONGEST_WAIT_MS = 60_000;

interface CueCompletion {
  readonly id: string;
  readonly type: string;
  /** Milliseconds since the epoch. */
  readonly timestamp: number;
}

/** Tells extensions and waiting cues that a cue has done its work. */
export function emitCueComplete(id: string, type = "generic"): void {
  announce(EVENT, { id, type, timestamp: Date.now() } satisfies CueCompletion);
}

/** Resolves once a cue whose id contains the text has done its work, and after the timeout in any case. */
export function waitForCueComplete(targetId: string, timeout = LONGEST_WAIT_MS): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      removeEventListener(EVENT, listen);
      clearTimeout(timer);
      resolve();
    };
    const listen = (event: Event) => {
      const { id } = (event as CustomEvent<Partial<CueCompletion> | null>).detail ?? {};
      if (id?.includes(targetId)) finish();
    };
    const timer = setTimeout(finish, timeout);
    addEventListener(EVENT, listen);
  });
}

publish({ emitCueComplete });
