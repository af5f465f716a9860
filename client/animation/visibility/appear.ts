import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";

type Styled = SVGElement | HTMLElement;

/** On its way to be seen or to be gone. Its own opacity stays with those who write it: armed animations, layers, fades. */
const fades = new WeakMap<Styled, { readonly fade: Animation; readonly end?: Timer }>();
/** The inline styles of each element that somebody has shown or hidden, from before that. */
const drawn = new WeakMap<Styled, Pick<CSSStyleDeclaration, "display" | "visibility">>();

/** What is only transparent counts as shown. */
export function isHidden(element: Styled): boolean {
  return getComputedStyle(element).display === "none" || element.style.visibility === "hidden";
}

/** Nobody shows or hides it. */
export const isAsDrawn = (element: Styled): boolean => !drawn.has(element);

export function appear(element: Styled, seconds: number): void {
  const { style } = element;
  const opacity = takeOver(element);
  style.display = "";
  // Drawn as hidden, and not by an inline style.
  if (getComputedStyle(element).display === "none") style.display = "inline";
  style.visibility = "visible";
  if (seconds > 0) fades.set(element, { fade: element.animate([{ offset: 0, opacity }], timingOf(seconds)) });
}

export function disappear(element: Styled, seconds: number, gone: () => void): void {
  const { style } = element;
  const opacity = takeOver(element);
  const leave = () => {
    style.display = "none";
    gone();
  };
  if (seconds > 0) {
    const fade = element.animate([{ opacity }, { opacity: 0 }], { ...timingOf(seconds), fill: "forwards" });
    fades.set(element, { fade, end: runAfter(seconds * 1000, leave) });
    return;
  }
  style.visibility = "hidden";
  leave();
}

export function leaveAsDrawn(element: Styled): void {
  endFade(element);
  Object.assign(element.style, drawn.get(element));
  drawn.delete(element);
}

/** Answers how much is seen of it as it begins to appear or to go. */
function takeOver(element: Styled): string {
  const opacity = isHidden(element) ? "0" : getComputedStyle(element).opacity;
  endFade(element);
  const { display, visibility } = element.style;
  if (!drawn.has(element)) drawn.set(element, { display, visibility });
  return opacity;
}

function endFade(element: Styled): void {
  const known = fades.get(element);
  known?.fade.cancel();
  callOff(known?.end);
  fades.delete(element);
}

const timingOf = (seconds: number) => ({ duration: seconds * 1000, easing: "ease" });
