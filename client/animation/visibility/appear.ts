import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";

type Styled = SVGElement | HTMLElement;

/** What fades and has not gone yet. */
const leaving = new WeakMap<Styled, Timer>();
/** The opacity at which something was seen that is hidden now. */
const opacities = new WeakMap<Styled, string>();

/** What is only transparent counts as shown. */
export function isHidden(element: Styled): boolean {
  return getComputedStyle(element).display === "none" || element.style.visibility === "hidden";
}

/** Takes as many seconds to be seen as it was before; with null, its opacity is somebody else's business. */
export function appear(element: Styled, seconds: number | null): void {
  const { style } = element;
  callOff(leaving.get(element));
  const seen = style.opacity === "0" ? (opacities.get(element) ?? "1") : style.opacity;
  const beginsAt = isHidden(element) ? "0" : style.opacity;
  opacities.delete(element);
  style.display = "";
  // Drawn as hidden, in a way that no inline style has caused.
  if (getComputedStyle(element).display === "none") style.display = "inline";
  style.visibility = "visible";
  if (seconds === null) return;
  style.transition = "none";
  if (seconds > 0) {
    style.opacity = beginsAt;
    // The way begins at what has been drawn.
    void getComputedStyle(element).opacity;
    style.transition = `opacity ${seconds}s ease`;
  }
  style.opacity = seen;
}

export function disappear(element: Styled, seconds: number, gone: () => void): void {
  const { style } = element;
  callOff(leaving.get(element));
  if (style.opacity !== "0") opacities.set(element, style.opacity || getComputedStyle(element).opacity);
  void getComputedStyle(element).opacity;
  style.transition = seconds > 0 ? `opacity ${seconds}s ease` : "none";
  style.opacity = "0";
  const leave = () => {
    style.display = "none";
    gone();
  };
  if (seconds > 0) {
    leaving.set(element, runAfter(seconds * 1000, leave));
    return;
  }
  style.visibility = "hidden";
  leave();
}
