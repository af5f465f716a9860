import { bindAudioCueGestures } from "../audioCueGestures.ts";
import { soundStateOf } from "../soundState.ts";

const bound = new WeakSet<Element>();

/**
 * Clicks on a part of a picture are clicks on its cue, also where the element itself is not painted. If the cue has
 * no use for them, they reach what lies below.
 */
export function takeClicks(element: Element, picture: SVGGElement, part: SVGElement): void {
  const isClicked = soundStateOf(element).clicked !== null;
  part.style.pointerEvents = isClicked ? "all" : "none";
  part.style.cursor = "pointer";
  if (!isClicked || bound.has(picture)) return;
  bound.add(picture);
  bindAudioCueGestures(element, picture);
}
