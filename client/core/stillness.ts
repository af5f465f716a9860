/**
 * Whether the page stands still, so that its frames can rest. It does when for a while nothing has been written into the
 * document, no hand has touched it, and nobody has called `stayAwake`.
 */
const CALM_MS = 1000;
/** To watch the document costs something while much moves. So nobody looks before it may be still, and then for so long. */
const LOOK_MS = 200;

/** A hand begins something, or has turned the tablet. */
const TOUCHES = ["pointerdown", "pointermove", "wheel", "keydown", "resize"] as const;
/** Moves by itself, and writes nothing. */
const SELF_MOVING = "animate, animateMotion, animateTransform, set";

let hasStirred = true;
/** Since when all has been calm, and since when somebody looks. */
let calmSince = 0;
let looksSince = 0;
let looking: MutationObserver | null = null;
let isResting = false;
let wake = (): void => {};

/**
 * For code that works from frame to frame and shows nothing of it, since it sounds, sends or counts the time: to be called in
 * each of these frames. What is shown keeps the page awake by itself.
 */
export function stayAwake(): void {
  hasStirred = true;
  if (!isResting) return;
  isResting = false;
  wake();
}

/** `onWake` is called as soon as something stirs on a page that has been found still. */
export function watchStillness(onWake: () => void): void {
  wake = onWake;
  for (const type of TOUCHES) addEventListener(type, stayAwake, { capture: true, passive: true });
}

/** To be asked once in each frame. */
export function isStill(): boolean {
  if (isResting) return true;
  const now = performance.now();
  if (hasStirred) {
    hasStirred = false;
    calmSince = now;
    looking?.disconnect();
    looking = null;
  } else if (!looking && now - calmSince > CALM_MS) {
    looksSince = now;
    looking = new MutationObserver(stayAwake);
    looking.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
  } else if (looking && now - looksSince > LOOK_MS) {
    isResting = !movesByItself();
    hasStirred = !isResting;
  }
  return isResting;
}

function movesByItself(): boolean {
  return (
    document.getAnimations().some(({ playState }) => playState === "running") ||
    document.querySelector(SELF_MOVING) !== null
  );
}
