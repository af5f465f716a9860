import { boxOf } from "../../score/boxes/boxOf.ts";
import { scopeOf } from "../../state/cueScope.ts";

const SVG = "http://www.w3.org/2000/svg";

/**
 * The text on which a cue of this element writes: its own, where font, size and place stay as they were drawn, else a
 * new one at its corner. With the cue's end the drawing is as it was.
 */
export function textTarget(element: Element): Element | null {
  const own = element.matches("text, tspan")
    ? (element.querySelector("tspan") ?? element)
    : element.querySelector("tspan, text");
  if (!own) return addText(element);
  const drawn = [...own.childNodes];
  scopeOf(element).add(() => own.replaceChildren(...drawn));
  return own;
}

function addText(element: Element): Element | null {
  if (!(element instanceof SVGGraphicsElement)) return null;
  const { x, y, width, height } = boxOf(element);
  if (width === 0 && height === 0) return null;
  const text = document.createElementNS(SVG, "text");
  text.setAttribute("x", String(x));
  text.setAttribute("y", String(y));
  text.setAttribute("class", "velmora-display");
  element.after(text);
  scopeOf(element).add(() => text.remove());
  return text;
}
