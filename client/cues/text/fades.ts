import { within01 } from "../../../common/within01.ts";
import { type TextCueToken, waitFor } from "./waits.ts";

/** Up to the opacity that its style gives it. */
export function fadeIn(element: Element, ms: number): void {
  element.animate([{ offset: 0, opacity: 0 }], { duration: ms, easing: "ease" });
}

/** Fades an element out from where it is, which may be in the middle of its coming. */
export function fadeOut(element: Element, ms: number): void {
  element.animate([{ offset: 1, opacity: 0 }], { duration: ms, easing: "ease", fill: "forwards" });
}

/** Draws the element anew at each step, so that its letters stay sharp at any zoom. */
export async function fadeSvg(
  element: Element,
  [from, to]: readonly [number, number],
  ms: number,
  token: TextCueToken,
): Promise<void> {
  const start = performance.now();
  await waitFor((now) => {
    const share = ms > 0 ? within01((now - start) / ms) : 1;
    const eased = 0.5 - Math.cos(Math.PI * share) / 2;
    element.setAttribute("opacity", String(from + (to - from) * eased));
    return share === 1;
  }, token);
}
