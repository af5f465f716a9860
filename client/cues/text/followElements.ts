import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { pageView } from "../../state/pageView.ts";
import { placeBox, placeOverSelf } from "./textBoxes.ts";
import { centreOn } from "./textOverlay.ts";
import type { TextCueParams } from "./textParams.ts";

/** What waits for a cue or remains of it, over an element that moves with the score. */
interface StandingText {
  readonly overlay: HTMLElement;
  readonly element: Element | null;
  readonly params: TextCueParams;
}

const standing = new Set<StandingText>();

/** Keeps the text over the cue's own element, and out of sight while that is, until the scope ends. */
export function keepInPlace(
  overlay: HTMLElement,
  params: TextCueParams,
  element: Element | null,
  scope: Scope,
): void {
  const text = { overlay, element, params };
  // Nothing is left to press: the element under it is meant.
  overlay.style.pointerEvents = "none";
  standing.add(text);
  scope.add(() => standing.delete(text));
  place(text)();
}

function place({ overlay, element, params }: StandingText): () => void {
  const isCovered = element !== null && isOnScore(element) && pageView.pageState.mode === "page";
  if (params.target !== "self" || !element || isCovered) return () => hide(overlay, isCovered);
  const box = element.getBoundingClientRect();
  const isBox = params.mode === "scroll" || params.mode === "ticker";
  const over = isBox ? placeOverSelf(params, element) : null;
  return () => {
    hide(overlay, box.width === 0 && box.height === 0);
    if (over) placeBox(overlay, over);
    else centreOn(overlay, box, params);
  };
}

function hide(overlay: HTMLElement, isHidden: boolean): void {
  overlay.style.visibility = isHidden ? "hidden" : "";
}

watchLayout(() => {
  if (standing.size === 0) return undefined;
  const writes = Array.from(standing, place);
  return () => {
    for (const write of writes) write();
  };
});
