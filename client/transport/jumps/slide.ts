import { makeListeners } from "../../core/listeners.ts";
import { geometry } from "../../state/geometry.ts";
import { placedAlong } from "./placement.ts";

const calm = matchMedia("(prefers-reduced-motion: reduce)");

/** Draws an element this far from its place at first, in units of its parent, and lets it slide there. */
export type SlideIn = (element: Element, x: number, y: number) => void;

const slides = makeListeners<[px: number, slideIn: SlideIn]>("[slide] Something did not stand still:");

/** Called as the score begins to slide from `px` along the scroll axis, for what stands still on the screen. */
export const onSlide = slides.add;

/**
 * Lets the eye follow a score that is put somewhere else in one step. It stands there at once, and is only drawn
 * a little behind; a further step joins the slide under way.
 */
export function slide(move: () => void, ms: number): void {
  const before = placedAlong();
  move();
  const px = before - placedAlong();
  const vertical = geometry.scrollMode === "vertical";
  const stage = document.getElementById("scrollStage");
  // To a far place nothing slides: there would be nothing to see on the way.
  if (!stage || px === 0 || calm.matches || Math.abs(px) > (vertical ? innerHeight : innerWidth)) return;
  const slideIn: SlideIn = (element, x, y) => {
    element.animate({ translate: [`${x}px ${y}px`, "0 0"] }, { duration: ms, composite: "add" });
  };
  slideIn(stage, vertical ? 0 : px, vertical ? px : 0);
  slides.tell(px, slideIn);
}
