/*
 * Marks each drawn object as chosen or not, and keeps one rectangle around the chosen ones. A
 * single function does both, after a change of the selection as well as of the objects, and works
 * everything out anew, so the two cannot drift apart.
 */
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { inHandyUnits } from "../handyUnit.ts";
import { onSelection, selection } from "../selection.ts";
import { audioObjects } from "./audioObjects.ts";
import { chosenObjects } from "./chosenObjects.ts";
import { liveObjects, objectGround } from "./drawObjects.ts";
import { sizeOf } from "./objectShape.ts";

const MARGIN = 4;

/** Around all objects that are chosen together. */
const box = svgElement("rect", { class: "vlm-audio-selection-box" });

onSelection(show);
audioObjects.onChange(show);

function show(): void {
  for (const { object, body } of liveObjects()) {
    body.classList.toggle("vlm-audio-selected", selection.has(object.id));
  }
  const areas = chosenObjects().map((object) => {
    const { width, height } = sizeOf(object);
    const { x, y } = object.placement;
    return {
      x: inHandyUnits(x),
      y: inHandyUnits(y),
      right: inHandyUnits(x + width),
      bottom: inHandyUnits(y + height),
    };
  });
  // One object needs no common frame. Leaving here also keeps an empty list from Math.min and
  // Math.max, which would answer with infinities.
  if (areas.length < 2) {
    box.remove();
    return;
  }
  const x = Math.min(...areas.map((area) => area.x)) - MARGIN;
  const y = Math.min(...areas.map((area) => area.y)) - MARGIN;
  // Objects from 10 to 60 and from 40 to 100 give a box from 6 to 104, 98 wide.
  const right = Math.max(...areas.map((area) => area.right)) + MARGIN;
  const bottom = Math.max(...areas.map((area) => area.bottom)) + MARGIN;
  setAttributes(box, { x, y, width: right - x, height: bottom - y });
  objectGround.append(box);
}
