/**
 * Whether the page stands still, so that its frames can rest. It does when for a while nothing has been written into the
 * document, no hand has touched it, and nobody has called `stayAwake`.
 */
const CALM_MS = 1000;
/** How long the document is watched before the page counts as still. That is costly while much moves, so it begins late. */
const LOOK_MS = 200;

/** What a hand does that begins something; `resize` comes as a tablet is turned. */
const TOUCHES = ["pointerdown", "pointermove", "wheel", "keydown", "resize"] as const;
/** Elements that move by themselves, and write nothing into the document. */
const SELF_MOVING = "animate, animateMotion, animateTransform, set";

let hasStirred = true;
/** Since when all has been calm, and since when the document is watched. */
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
