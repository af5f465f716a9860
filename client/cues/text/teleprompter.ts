/*
 * Shows all items as one column that a browser animation moves upwards, and waits until that
 * animation has finished or the token is cancelled. The animation's own state tells whether the
 * text runs, is held or is over, so clicks, resizing and the waiting loop share no further flag. A
 * single click holds the text or lets it go on. A double click holds it and asks whether to close
 * it.
 */
import { fadeIn, fadeOut } from "./fades.ts";
import { suitGround } from "./ground.ts";
import { hideCueElement } from "./hideElement.ts";
import { keepReading, type ScrollShape, scrollLength } from "./placement.ts";
import { showConfirmDialog } from "./showConfirmDialog.ts";
import type { ShowText } from "./showing.ts";
import { createScrollContainer, placeToRead, type TextBox } from "./textBoxes.ts";
import { layOverAll, positionOverlay } from "./textOverlay.ts";
import { rafWait, waitFor } from "./waits.ts";

const FADE_MS = 500;
/** A second click within this time belongs to the first. */
const DOUBLE_CLICK_MS = 300;

/** All items in one column that moves up at the pace of a speaker, who can hold it. */
export const runScrollMode: ShowText = async ({ params, items, token, element, scope, dismiss, from }) => {
  const place = placeToRead(params, element);
  if (params.target === "self" && !place) console.warn("[scroll] target:self but no cueElement provided!");
  const box = createScrollContainer(items, params, place);
  const { container } = box;
  if (place && params.hide) hideCueElement(element!, scope);
  if (!place && params.target !== "center" && params.target !== "self")
    positionOverlay(container, params, element, scope);
  // The scope takes the container away, so the code below only fades it and never removes it,
  // whichever way the text ends.
  scope.add(() => container.remove());
  layOverAll(container, element);
  suitGround(container, box.inner);
  fadeIn(container, FADE_MS);

  const motion = scrollUp(box, params.speed, from);
  const rewrap = new ResizeObserver(motion.refit);
  rewrap.observe(container);
  rewrap.observe(box.inner);
  scope.add(() => rewrap.disconnect());
  listenForClicks(container, {
    click: motion.toggle,
    async doubleClick() {
      // The first of the two clicks has not toggled anything yet, so this is the state before
      // both. After a no, a text that was held stays held.
      const wasHeld = motion.isHeld();
      motion.hold();
      const closes = await showConfirmDialog("Close teleprompter?", scope, "Close", "Cancel");
      if (closes) dismiss();
      else if (!wasHeld) motion.goOn();
    },
  });

  await waitFor(motion.isOver, token);
  if (token.cancel || params.hold) return container;
  fadeOut(container, FADE_MS);
  await rafWait(FADE_MS, token);
  return undefined;
};

/** One animation that the browser runs by itself, so that nothing else on the page makes it stumble. */
function scrollUp({ container, inner }: TextBox, speed: number, from: number) {
  const shapeNow = (): ScrollShape => {
    const padding = Number.parseFloat(getComputedStyle(inner).paddingTop);
    // offsetHeight counts the padding above and below, so it comes off twice. This takes the lower
    // padding to be as large as the upper.
    return { padding, box: container.clientHeight, text: inner.offsetHeight - 2 * padding };
  };
  const pxPerMs = Math.abs(speed) / 1000;
  const scrollThrough = (of: ScrollShape) => {
    const px = scrollLength(of);
    const transform = ["none", `translateY(${-px}px)`];
    return new KeyframeEffect(inner, { transform }, { duration: px / pxPerMs, fill: "forwards" });
  };
  let shape = shapeNow();
  const motion = new Animation(scrollThrough(shape));
  motion.play();
  // Whoever comes late enters in the middle: if the text began 4000 ms ago at speed 50, it starts
  // 200 px up.
  motion.currentTime = Math.max(0, performance.now() - from);

  const isHeld = () => motion.playState === "paused";
  const hold = () => {
    // A finished motion is not paused, or isOver would turn false again.
    if (motion.playState !== "finished") motion.pause();
    container.style.cursor = "cell";
  };
  const goOn = () => {
    // Only a paused motion is played, as play() on a finished one would start it from the
    // beginning.
    if (isHeld()) motion.play();
    container.style.cursor = "";
  };
  return {
    isHeld,
    hold,
    goOn,
    toggle: () => (isHeld() ? goOn() : hold()),
    isOver: () => motion.playState === "finished",

    /** The window has turned and the text is folded anew: the speaker goes on with the same words. */
    refit(): void {
      const next = shapeNow();
      const isSame = next.box === shape.box && next.text === shape.text;
      // An observer also reports when it begins to observe, and that first call ends here with the
      // same shape. A container without height gives nothing to measure.
      if (isSame || next.box === 0 || motion.playState === "finished") return;
      // Time is turned into pixels, fitted to the new shape and turned back. At speed 50, 4000 ms
      // are 200 px; if the same words now stand at 300 px, the motion goes on from 6000 ms.
      const shift = keepReading(Number(motion.currentTime) * pxPerMs, shape, next);
      shape = next;
      motion.effect = scrollThrough(shape);
      motion.currentTime = shift / pxPerMs;
    },
  };
}

interface ClickAnswers {
  click(): void;
  doubleClick(): void;
}

/** A click waits for a second one, and a third begins anew. */
function listenForClicks(area: HTMLElement, { click, doubleClick }: ClickAnswers): void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  area.addEventListener("click", (event) => {
    event.stopPropagation();
    // Clicks at 0 and 200 ms make a double click, and one at 250 ms then waits afresh. Clicks at 0
    // and 350 ms are two single ones.
    const isSecond = waiting !== undefined;
    clearTimeout(waiting);
    waiting = undefined;
    if (isSecond) doubleClick();
    else
      waiting = setTimeout(() => {
        waiting = undefined;
        click();
      }, DOUBLE_CLICK_MS);
  });
}
