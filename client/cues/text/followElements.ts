import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { takeTurns } from "./takeTurns.ts";
import { placeBox, placeOverSelf } from "./textBoxes.ts";
import { anchorOf, centreOn } from "./textOverlay.ts";
import type { TextCueParams } from "./textParams.ts";

/** What waits for a cue or remains of it, over an element that moves with the score. */
interface StandingText {
  readonly overlay: HTMLElement;
  readonly element: Element | null;
  /** What it stands over; null in the middle of the window. */
  readonly anchor: Element | null;
  readonly params: TextCueParams;
  /** In the window, or about to come there. */
  isNear: boolean;
}

const standing = new Set<StandingText>();
const someOf = takeTurns(8);

/** Keeps the text over what it stands on, and out of sight while that is, until the scope ends. */
export function keepInPlace(
  overlay: HTMLElement,
  params: TextCueParams,
  element: Element | null,
  scope: Scope,
): void {
  const text: StandingText = {
    overlay,
    element,
    anchor: anchorOf(params, element),
    params,
    isNear: true,
  };
  // Nothing is left to press: the element under it is meant.
  overlay.style.pointerEvents = "none";
  // A latecomer's was put into the window, wherever its shape is.
  if (text.anchor && !isWithin(text.anchor.getBoundingClientRect(), 0))
    Object.assign(overlay.style, { marginLeft: "", marginTop: "" });
  standing.add(text);
  scope.add(() => standing.delete(text));
  place(text)();
}

function place(text: StandingText): () => void {
  const { overlay, element, anchor, params } = text;
  if (!anchor) return () => {};
  const box = anchor.getBoundingClientRect();
  // Within a window's size around the window.
  text.isNear = isWithin(box, 1);
  const isBox = params.mode === "scroll" || params.mode === "ticker";
  const over = isBox ? placeOverSelf(params, element) : null;
  return () => {
    overlay.style.visibility = box.width === 0 && box.height === 0 ? "hidden" : "";
    if (over) placeBox(overlay, over);
    else centreOn(overlay, box, params);
  };
}

/** Whether anything of it lies in the window, or so many windows' sizes around it. */
function isWithin({ left, right, top, bottom }: DOMRect, around: number): boolean {
  return (
    right > -around * innerWidth &&
    left < (1 + around) * innerWidth &&
    bottom > -around * innerHeight &&
    top < (1 + around) * innerHeight
  );
}

watchLayout(() => {
  if (standing.size === 0) return undefined;
  const texts = [...standing];
  const near = texts.filter(({ isNear }) => isNear);
  const far = someOf(texts.filter(({ isNear }) => !isNear));
  const writes = [...near, ...far].map(place);
  return () => {
    for (const write of writes) write();
  };
});
