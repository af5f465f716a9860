import { element } from "../../ui/element.ts";
import { nudge } from "./placement.ts";
import type { TextItem } from "./splitContent.ts";
import { dressText } from "./textOverlay.ts";
import type { TextCueParams } from "./textParams.ts";

/** A frame on the screen in which a text moves. */
export interface TextBox {
  readonly container: HTMLElement;
  /** What moves in it. */
  readonly inner: HTMLElement;
}

/** The column of a teleprompter: over `place` with a margin around it, else large in the middle of the window. */
export function createScrollContainer(
  items: readonly TextItem[],
  params: TextCueParams,
  place: DOMRect | null,
): TextBox {
  const lines = items.map(({ text }) => element("p", {}, text));
  const box = makeBox("scroll", params, lines);
  if (place) {
    const { x, y, width, height } = place;
    const { pad, bg } = params;
    placeBox(box.container, new DOMRect(x - pad, y - pad, width + 2 * pad, height + 2 * pad));
    if (bg) box.container.style.background = bg;
    // The text comes from below the element and leaves above it.
    box.inner.style.paddingBlock = `${height}px`;
  }
  return box;
}

const BETWEEN_NEWS = "  •  ";

/** The strip of a news crawl: over `place`, else across the window. */
export function createTickerContainer(
  items: readonly TextItem[],
  params: TextCueParams,
  place: DOMRect | null,
): TextBox {
  const box = makeBox("ticker", params, [items.map(({ text }) => text).join(BETWEEN_NEWS)]);
  if (place) placeBox(box.container, place);
  else box.container.style.paddingBlock = `${params.pad}px`;
  return box;
}

function makeBox(
  kind: "scroll" | "ticker",
  params: TextCueParams,
  content: readonly (Node | string)[],
): TextBox {
  const name = `cue-text-${kind}`;
  const inner = element("div", { class: `${name}-inner` }, ...content);
  dressText(inner, params);
  const container = element("div", { class: `${name}-container`, "data-uid": params.uid }, inner);
  // No press selects any of the text.
  for (const type of ["mousedown", "selectstart", "contextmenu"])
    container.addEventListener(type, (event) => event.preventDefault());
  return { container, inner };
}

/** In px of the window. */
export function placeBox(container: HTMLElement, { x, y, width, height }: DOMRect): void {
  container.classList.add("is-over-element");
  Object.assign(container.style, {
    left: `${x}px`,
    top: `${y}px`,
    width: `${width}px`,
    height: `${height}px`,
  });
}

/** Where the cue's own element is now, moved by the offsets; null for a text that stands elsewhere. */
export function placeOverSelf(
  { target, offsetX, offsetY }: TextCueParams,
  cueElement: Element | null,
): DOMRect | null {
  if (target !== "self" || !cueElement) return null;
  const { x, y, width, height } = cueElement.getBoundingClientRect();
  return new DOMRect(x + offsetX, y + offsetY, width, height);
}

/** Where a text begins, if not in the window: whoever comes late reads it there when its element has gone elsewhere. */
export function placeToRead(params: TextCueParams, cueElement: Element | null): DOMRect | null {
  const place = placeOverSelf(params, cueElement);
  if (!place) return null;
  const { x, y, right, bottom, width, height } = place;
  if (right > 0 && bottom > 0 && x < innerWidth && y < innerHeight) return place;
  return new DOMRect(x + nudge(x, right, innerWidth), y + nudge(y, bottom, innerHeight), width, height);
}
