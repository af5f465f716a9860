import type { Scope } from "../../core/scope.ts";

const FADE_MS = 200;

interface Hidden {
  /** What the element's own style said before. */
  readonly opacity: string;
  readonly visibility: string;
  texts: number;
}

const hidden = new WeakMap<ElementCSSInlineStyle, Hidden>();

/** Lets an element give way to the text over it until the scope ends. The last of several texts brings it back. */
export function hideCueElement(element: Element, scope: Scope): void {
  if (!(element instanceof SVGElement || element instanceof HTMLElement)) return;
  const { opacity, visibility } = element.style;
  const known = hidden.get(element) ?? { opacity, visibility, texts: 0 };
  hidden.set(element, known);
  known.texts += 1;
  fadeTo(element, "0");
  scope.add(() => {
    known.texts -= 1;
    if (known.texts > 0) return;
    hidden.delete(element);
    fadeTo(element, known.opacity);
    element.style.visibility = known.visibility;
  });
}

function fadeTo(element: SVGElement | HTMLElement, opacity: string): void {
  const before = getComputedStyle(element).opacity;
  element.style.opacity = opacity;
  element.animate([{ offset: 0, opacity: before }], { duration: FADE_MS, easing: "ease" });
}
