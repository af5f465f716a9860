import type { Scope } from "../../core/scope.ts";
import { shapeNamed } from "../../score/drawnName.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { element } from "../../ui/element.ts";
import { sizeOfDrawing, suitGround } from "./ground.ts";
import { hideCueElement } from "./hideElement.ts";
import { nudge, roomAround } from "./placement.ts";
import { textFont } from "./textFont.ts";
import type { TextCueParams } from "./textParams.ts";

/** A text in the middle of the window, until it is given another place. */
export function createTextOverlay(text: string, params: TextCueParams): HTMLElement {
  const overlay = element("div", { class: "cue-text-overlay", "data-uid": params.uid }, text);
  dressText(overlay, params);
  return overlay;
}

/** Lays a text over all else. One of the score waits unseen under a page that this screen turns to. */
export function layOverAll(text: HTMLElement, cueElement: Element | null): void {
  if (cueElement && isOnScore(cueElement)) text.dataset["of"] = "score";
  document.body.append(text);
}

/** The cue's own style wins over the project's font, and both over the sheet. */
export function dressText(area: HTMLElement, { style, wrap }: TextCueParams): void {
  const font = textFont();
  area.style.cssText = `${font && `font-family: ${font};`} ${style}`;
  area.classList.toggle("is-as-written", !wrap);
}

/** What a text stands over: null in the middle of the window, also for an id that nothing bears. */
export function anchorOf({ target }: TextCueParams, cueElement: Element | null): Element | null {
  if (target === "self" && cueElement) return cueElement;
  return target === "center" ? null : shapeNamed(cueElement, target);
}

/** Centres it on its target, which gives way to it for as long as the scope lasts. */
export function positionOverlay(
  overlay: HTMLElement,
  params: TextCueParams,
  cueElement: Element | null,
  scope?: Scope,
): void {
  const anchor = anchorOf(params, cueElement);
  const { offsetX, offsetY } = params;
  overlay.style.setProperty("--size", String(sizeOfDrawing(cueElement)));
  if (anchor) {
    centreOn(overlay, anchor.getBoundingClientRect(), params);
    if (scope && params.hide) hideCueElement(anchor, scope);
  } else if (params.target === "center") {
    overlay.style.left = `calc(50% + ${offsetX}px)`;
    overlay.style.top = `calc(50% + ${offsetY}px)`;
  }
}

export function centreOn(
  overlay: HTMLElement,
  { left, top, width, height }: DOMRect,
  { offsetX, offsetY }: Pick<TextCueParams, "offsetX" | "offsetY">,
): void {
  const x = left + width / 2 + offsetX;
  overlay.style.left = `${x}px`;
  overlay.style.top = `${top + height / 2 + offsetY}px`;
  // Once: its lines would break anew while the score carries it along.
  if (!overlay.style.getPropertyValue("--room"))
    overlay.style.setProperty("--room", `${roomAround(x, innerWidth)}px`);
}

/** Moves a text by what the window would cut off, and colours it for what lies there. It keeps both wherever it goes. */
export function keepInWindow(overlay: HTMLElement): void {
  Object.assign(overlay.style, { marginLeft: "", marginTop: "" });
  const { left, right, top, bottom } = overlay.getBoundingClientRect();
  overlay.style.marginLeft = `${nudge(left, right, innerWidth)}px`;
  overlay.style.marginTop = `${nudge(top, bottom, innerHeight)}px`;
  suitGround(overlay);
}
