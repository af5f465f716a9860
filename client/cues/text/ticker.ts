/*
 * Shows a news crawl by laying its box over the page, letting it settle, then moving the strip
 * with one animation whose clock is set from `from`. A screen that joins late therefore enters the
 * crawl where it should be by now. Cancelling the token ends either long wait early.
 */
import { fadeIn, fadeOut } from "./fades.ts";
import { hideCueElement } from "./hideElement.ts";
import type { ShowText } from "./showing.ts";
import { createTickerContainer, placeToRead } from "./textBoxes.ts";
import { layOverAll } from "./textOverlay.ts";
import { rafWait, waitUntil } from "./waits.ts";

const FADE_MS = 500;
/** Until the strip has its fonts and its width. */
const SETTLE_MS = 100;

/** A news crawl: all items on one strip, which passes through its box from edge to edge. */
export const runTickerMode: ShowText = async ({ params, items, token, element, scope, dismiss, from }) => {
  const place = placeToRead(params, element);
  const { container, inner } = createTickerContainer(items, params, place);
  if (place && params.hide) hideCueElement(element!, scope);
  container.addEventListener("click", (event) => {
    event.stopPropagation();
    dismiss();
  });
  scope.add(() => container.remove());
  inner.style.visibility = "hidden";
  layOverAll(container, element);
  fadeIn(container, FADE_MS);
  await waitUntil(Math.max(performance.now(), from) + SETTLE_MS, token);
  if (token.cancel) return undefined;

  const frames = [container.clientWidth, -inner.offsetWidth].map((x) => `translateX(${x}px)`);
  // Each pass covers the box and the whole strip: a box of 600 px and a strip of 1200 px at speed
  // 60 take 30 seconds.
  const passMs = ((container.clientWidth + inner.offsetWidth) / Math.abs(params.speed)) * 1000;
  inner.style.visibility = "";
  const strip = inner.animate(
    { transform: params.isRightwards ? frames.reverse() : frames },
    { duration: passMs, iterations: Math.max(0, params.loop), fill: "forwards" },
  );
  const begun = from + SETTLE_MS;
  strip.currentTime = Math.max(0, performance.now() - begun);
  // With an endless `loop` this instant is Infinity, so only a cancelled token ends the wait.
  await waitUntil(begun + passMs * Math.max(0, params.loop), token);
  if (token.cancel || params.hold) return container;
  fadeOut(container, FADE_MS);
  await rafWait(FADE_MS, token);
  return undefined;
};
