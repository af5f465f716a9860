import { layOver } from "../../score/overlays.ts";
import { element } from "../../ui/element.ts";

let remove = () => {};

/** Shows which element is meant. Its frame goes with its cues, so that it is laid anew once they have changed. */
export function frameElement(meant: Element | null): void {
  remove();
  remove = meant ? layOver(meant, element("div", { class: "cue-frame" })) : () => {};
}
