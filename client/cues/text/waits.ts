import { watchFrame } from "../../core/frame.ts";
import { stayAwake } from "../../core/stillness.ts";

/** Belongs to one showing of a text. Setting `cancel` ends it at the next frame. */
export interface TextCueToken {
  cancel: boolean;
}

/** Resolves in the first frame that is `ms` from now, or finds the token cancelled. */
export function rafWait(ms: number, token: TextCueToken): Promise<void> {
  return waitUntil(performance.now() + ms, token);
}

/** Resolves in the first frame at or after an instant of the page's clock, so that waits in a row add up to no delay. */
export function waitUntil(time: number, token: TextCueToken): Promise<void> {
  return waitFor((now) => now >= time, token);
}

/** Asks in each frame, also while a hand moves the score, until the answer is true or the token cancelled. */
export function waitFor(isDone: (now: number) => boolean, token: TextCueToken): Promise<void> {
  if (token.cancel) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = watchFrame("hand", ({ now }) => {
      stayAwake();
      if (!token.cancel && !isDone(now)) return;
      stop();
      resolve();
    });
  });
}
