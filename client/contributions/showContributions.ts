import { makeListeners } from "../core/listeners.ts";
import { onProject } from "../state/followedProject.ts";
import { tellSwitched } from "../ui/switches.ts";
import { isEditing, onEditMode, setEditMode } from "./editMode.ts";
import { onInkTool } from "./ink/tools.ts";

const switches = makeListeners("[annotations] What is hidden was not told:");

let areShown = true;

/** While they are hidden, the playhead plays none of them. */
export const areContributionsShown = (): boolean => areShown;
export const onContributionsShown = switches.add;

/** Shows or hides all that performers have added to the score. What sounds of it comes to its end. */
export function setAnnotationsEnabled(isOn: boolean): void {
  areShown = Boolean(isOn);
  document.getElementById("scoreContainer")?.classList.toggle("hides-contributions", !areShown);
  if (!areShown && isEditing()) setEditMode(false);
  switches.tell();
  tellSwitched();
}

const showAgain = () => areShown || setAnnotationsEnabled(true);

// Nobody writes on what they do not see, and the next piece begins with all that sounds in it.
onEditMode((isOn) => isOn && showAgain());
onInkTool((tool) => tool && showAgain());
onProject("another", () => void showAgain());
