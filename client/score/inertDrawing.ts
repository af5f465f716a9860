import { parseScore } from "./mountScore.ts";

/** Elements that run something, or bring a document of their own that may. */
const ACTIVE_ELEMENTS = "script, iframe, object, embed, link, meta, base";

/** Reads a page's or a fragment's text into a drawing that cannot run anything; null when it is no drawing. */
export function parseInertDrawing(text: string): SVGSVGElement | null {
  try {
    const drawing = parseScore(text);
    removeScripts(drawing);
    return drawing;
  } catch {
    return null;
  }
}

/** Takes scripts, event attributes and script addresses out of an element and everything in it. */
function removeScripts(root: Element): void {
  for (const element of root.querySelectorAll(ACTIVE_ELEMENTS)) element.remove();
  for (const element of [root, ...root.querySelectorAll("*")]) {
    for (const { name, localName, value } of [...element.attributes]) {
      // Browsers read an address past the blanks and control characters inside it.
      const address = value.replace(/[\s\p{Cc}]/gu, "").toLowerCase();
      if (/^on/i.test(localName) || address.includes("javascript:")) element.removeAttribute(name);
    }
  }
}
