import { geometry } from "../state/geometry.ts";
import { placedAlong } from "./placement.ts";

const calm = matchMedia("(prefers-reduced-motion: reduce)");

/**
 * Lets the eye follow a score that is put somewhere else in one step. It stands there at once, and is only drawn
 * a little behind; a further step joins the slide under way.
 */
export function slide(move: () => void, ms: number): void {
  const before = placedAlong();
  move();
  const px = before - placedAlong();
  const vertical = geometry.scrollMode === "vertical";
  // To a far place nothing slides: there would be nothing to see on the way.
  if (px === 0 || calm.matches || Math.abs(px) > (vertical ? innerHeight : innerWidth)) return;
  document
    .getElementById("scrollStage")
    ?.animate(
      { translate: [vertical ? `0 ${px}px` : `${px}px 0`, "0 0"] },
      { duration: ms, composite: "add" },
    );
}
