import type { Scope } from "../../core/scope.ts";
import { onSoundBack } from "../../sound/graph/returns.ts";

/** Milliseconds within which a press pauses a film by its own controls. */
const PRESS_MS = 1000;

let pressedAt = Number.NEGATIVE_INFINITY;
const note = () => {
  pressedAt = performance.now();
};
for (const press of ["pointerdown", "pointerup", "keydown"])
  addEventListener(press, note, { capture: true, passive: true });

/**
 * For a call, a lock or another app, phones and tablets pause a film, and few let it go on by themselves. Answers with
 * the seconds that it has missed as soon as it can go on.
 */
export function afterDevicePause(
  video: HTMLVideoElement,
  { signal, add }: Scope,
  goOn: (missed: number) => void,
): void {
  let pausedAt: number | null = null;
  const look = () => {
    if (pausedAt === null || document.hidden) return;
    const missed = (performance.now() - pausedAt) / 1000;
    pausedAt = null;
    goOn(missed);
  };
  video.addEventListener(
    "pause",
    () => {
      const isByHand = video.controls && performance.now() - pressedAt < PRESS_MS;
      // One that goes to another place, or has come to its end, pauses as well.
      if (video.paused && !video.seeking && !video.ended && !isByHand) pausedAt = performance.now();
    },
    { signal },
  );
  // Its cue has fired again: from here on it misses anew.
  const moveOn = () => {
    if (pausedAt !== null) pausedAt = performance.now();
  };
  video.addEventListener("seeking", moveOn, { signal });
  video.addEventListener("play", look, { signal });
  document.addEventListener("visibilitychange", look, { signal });
  addEventListener("pageshow", look, { signal });
  add(onSoundBack(look));
}
