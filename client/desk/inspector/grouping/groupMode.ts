/*
 * Collects the elements a user presses in a map that holds, for each one, the function that takes
 * its frame away. A press adds an element or drops one already chosen, and the count and the
 * button follow the map's size. The button looks the choice up in the drawing and hands it to the
 * group dialog; Escape or the opening of a project empties it.
 */
import { cueEditor } from "../../../state/cueEditor.ts";
import { onProject } from "../../../state/projectLife.ts";
import { button } from "../../../ui/dialogCard.ts";
import type { PointerPlace } from "../../../ui/drag.ts";
import { element } from "../../../ui/element.ts";
import { registerEscapeLayer } from "../../../ui/escape.ts";
import { elementsAt } from "../choosing/elementsAt.ts";
import { frame } from "../choosing/frameElement.ts";
import { writtenElementOf } from "../choosing/writtenElements.ts";
import { takeTool } from "../scoreTool.ts";
import { shownDrawing } from "../shownDrawing.ts";
import { openGroupDialog } from "./groupDialog.ts";

/** Presses choose elements, which then become a group with cues of its own. */
export function toggleGroupMode(): void {
  if (cueEditor.tool === "group") takeTool(null, null);
  else
    takeTool("group", {
      hint: "Press what belongs together",
      buttons: [count, groupButton],
      press: choose,
      end: clear,
    });
  tell();
}

/** What is chosen, with what takes its frame away. */
const chosen = new Map<Element, () => void>();

const count = element("strong", { class: "group-count" });
const groupButton = button("Group…", group, { class: "button button--small button--primary" });

function choose(place: PointerPlace): void {
  const drawing = shownDrawing();
  if (!drawing) return;
  const found = elementsAt(place, drawing);
  const taken = found.find((each) => chosen.has(each));
  if (taken) {
    chosen.get(taken)?.();
    chosen.delete(taken);
    tell();
    return;
  }
  // A Map keeps insertion order, so the element chosen longest ago sets the parent that later ones
  // must share. While nothing is chosen, home is undefined and any written element will do.
  const [first] = chosen.keys();
  // Moved out of the group that it lies in, an element would stand elsewhere and look different.
  const home = first && writtenElementOf(first, drawing)?.parent;
  const isAtHome = (each: Element) => {
    const written = writtenElementOf(each, drawing);
    return written !== null && (home === undefined || written.parent === home);
  };
  const near = found.filter(isAtHome);
  // An ambiguous element gives way to the next one found: with two at home and the first
  // ambiguous, the second is chosen.
  const next = near.find((each) => !writtenElementOf(each, drawing)?.isAmbiguous);
  if (next) chosen.set(next, frame(next));
  if (next || found.length === 0) tell();
  else tell(near.length > 0 ? "Others have the same id" : "That lies in another group or layer");
}

function tell(text = `${chosen.size} chosen`): void {
  count.textContent = text;
  groupButton.disabled = chosen.size === 0;
}

function clear(): void {
  for (const remove of chosen.values()) remove();
  chosen.clear();
  tell();
}

function group(): void {
  const drawing = shownDrawing();
  if (!drawing) return;
  // Chosen elements that the drawing shown now does not have written drop out, so the dialog may
  // get fewer than the count says.
  const members = [...chosen.keys()].flatMap((each) => writtenElementOf(each, drawing) ?? []);
  openGroupDialog(drawing, members);
}

onProject("opening", clear);
registerEscapeLayer({
  id: "group-selection",
  tier: "selection",
  isActive: () => chosen.size > 0,
  dismiss: clear,
});
