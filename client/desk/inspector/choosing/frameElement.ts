import { layOver } from "../../../score/overlays.ts";
import { element } from "../../../ui/element.ts";
import { seenFor } from "./seenFor.ts";

let remove = () => {};

/** Shows which element is meant, one at a time. */
export function frameElement(meant: Element | null): void {
  remove();
  remove = meant ? frame(meant) : () => {};
}

/** Lays a frame around an element. It goes with its cues, so that it is laid anew once they have changed. */
export function frame(meant: Element): () => void {
  return layOver(seenFor(meant), element("div", { class: "cue-frame" }));
}
