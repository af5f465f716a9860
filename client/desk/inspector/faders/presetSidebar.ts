/*
 * Runs a sidebar that puts ready-made faders into the drawing and takes the last one away again. A
 * shape button checks the name and group, then waits for a press on the score; the press is turned
 * into drawing units and the markup is saved to the drawing's file. What was saved is remembered
 * in a list shared by placing, undoing and the listener for drawings saved elsewhere, which keeps
 * the undo button in step with the file. Opening a project empties that list.
 */
import { reasonOf } from "../../../core/askServer.ts";
import { togglePresetPanel as toggleKeptPositions } from "../../../presets/panel/presetPanels.ts";
import { onTakenUp } from "../../../projects/saved/takeUpSave.ts";
import { type DrawingSource, sourceOf } from "../../../score/drawingSource.ts";
import { screenMatrix } from "../../../score/svgCoords.ts";
import { onProject } from "../../../state/projectLife.ts";
import { button, messageLine } from "../../../ui/dialogCard.ts";
import type { PointerPlace } from "../../../ui/drag.ts";
import { element } from "../../../ui/element.ts";
import { makePanel } from "../../../ui/panel.ts";
import { svgElement } from "../../../ui/svgElement.ts";
import { freeName, isPlainName, PLAIN_NAME } from "../choosing/names.ts";
import { editFile } from "../saving/editFile.ts";
import { catchUp } from "../saving/saveCue.ts";
import { awaitPress } from "../scoreTool.ts";
import { shownDrawing } from "../shownDrawing.ts";
import { faderId, faderMarkup } from "./faderMarkup.ts";
import { FADER_SHAPES, type FaderShape } from "./faderShapes.ts";
import { turnFrom } from "./turnFrom.ts";

/** Ready-made faders, which a press puts into the drawing. Every screen shows them at once. */
const RADIUS_PX = 90;

interface Placed {
  /**
   * Kept with the name because undo looks up the file through it, and another drawing may be on
   * the screen by then.
   */
  readonly drawing: Element;
  readonly name: string;
}

/** The last one at the end. */
let placed: Placed[] = [];

const name = element("input", { autocomplete: "off", spellcheck: "false", placeholder: "fader" });
const group = element("input", { autocomplete: "off", spellcheck: "false", placeholder: "none" });
const { line, say } = messageLine("fader-shelf-message");
const undoButton = button("Take the last one away", () => void undo());
const shapes = Object.keys(FADER_SHAPES) as FaderShape[];
const sidebar = makePanel(
  { id: "fader-shelf", heading: "Fader presets" },
  element("div", { class: "fader-shapes" }, ...shapes.map(shapeButton)),
  element("label", { class: "cue-field" }, "Name", name),
  element("label", { class: "cue-field" }, "Group, to keep and recall their positions", group),
  line,
  element(
    "div",
    { class: "cue-actions" },
    undoButton,
    button("Kept positions…", () => void toggleKeptPositions("o2p")),
  ),
);

export function toggleFaderSidebar(): void {
  if (sidebar.isOpen()) {
    sidebar.close();
    return;
  }
  undoButton.hidden = placed.length === 0;
  say("Choose a fader, then press the score where it should stand.");
  // The cue editor mostly stands on the left.
  sidebar.panel.classList.add("is-right");
  sidebar.open();
}

function shapeButton(shape: FaderShape): HTMLElement {
  const { label, draw } = FADER_SHAPES[shape];
  const picture = svgElement("svg", { viewBox: "-12 -12 24 24", "aria-hidden": "true" });
  // A radius of 9 in a box that reaches 12 from the middle leaves 3 units on each side for the
  // stroke.
  picture.append(svgElement("path", { d: draw(9) }));
  const made = button("", () => choose(shape), { class: "button fader-shape" });
  made.append(picture, label);
  return made;
}

function choose(shape: FaderShape): void {
  const drawing = shownDrawing();
  if (!drawing) return;
  const wanted = name.value.trim();
  const itsGroup = group.value.trim();
  // Both fields may be left empty; only a word that is there has to be plain.
  if ([wanted, itsGroup].some((word) => word && !isPlainName(word))) {
    say(PLAIN_NAME, "bad");
    return;
  }
  // An empty field takes whatever free name comes from "fader". A name that was typed is never
  // altered silently: if it is taken, the press is not awaited and the message says so.
  const free = freeName(wanted || "fader", drawing);
  if (wanted && free !== wanted) say(`Something is called “${wanted}” already.`, "bad");
  else
    awaitPress("Press the score where the fader should stand", (place) => {
      void put(drawing, shape, { name: free, group: itsGroup, place });
    });
}

async function put(
  drawing: SVGSVGElement,
  shape: FaderShape,
  { name: itsName, group: itsGroup, place }: { name: string; group: string; place: PointerPlace },
): Promise<void> {
  const matrix = screenMatrix(drawing);
  const source = sourceOf(drawing);
  if (!matrix || !source) return;
  // The matrix leads from the drawing to the screen, so its inverse turns the pressed point into
  // drawing units.
  const { x, y } = new DOMPoint(place.clientX, place.clientY).matrixTransform(matrix.inverse());
  // Makes the fader equally large on this screen at any zoom: at 3 pixels to the unit, 90 / 3
  // gives a radius of 30 units.
  const fader = { shape, name: itsName, group: itsGroup, x, y, radius: RADIUS_PX / matrix.a };
  say("Saving…");
  turnFrom(sidebar.panel, place);
  try {
    await editFile(source.file, { edit: "insert-svg-elements", snippet: faderMarkup(fader) });
  } catch (error) {
    say(`Not placed: ${reasonOf(error)}`, "bad");
    return;
  }
  // Reached only once the file is saved, so a failed save leaves nothing to undo.
  placed = [...placed, { drawing, name: itsName }];
  undoButton.hidden = false;
  // Emptied since this name is now taken; the next fader would be refused under it.
  name.value = "";
  say(`“${itsName}” stands on every screen.`, "good");
  await catchUp(drawing);
}

async function undo(): Promise<void> {
  const last = placed.at(-1);
  const source = last && sourceOf(last.drawing);
  if (!source) return;
  const groupId = faderId(last.name);
  try {
    // With empty markup nothing is put in place of the group, so line and knob go together.
    await editFile(source.file, { edit: "upsert-extent-line", hostId: groupId, groupId, markup: "" });
  } catch (error) {
    say(`“${last.name}” is still there: ${reasonOf(error)}`, "bad");
    return;
  }
  // Shortened only after the edit has succeeded; when it fails, the button still means the same
  // fader.
  placed = placed.slice(0, -1);
  undoButton.hidden = placed.length === 0;
  say(`“${last.name}” has gone.`);
  await catchUp(last.drawing);
}

/** A drawing program may save an older drawing over it, and somebody may save it again. */
onTakenUp(({ before, now }) => {
  const last = placed.at(-1);
  const isIn = ({ elements }: DrawingSource) => elements.some(({ id }) => last && id === faderId(last.name));
  // Goes on only if the last fader came or went between the two states of its own drawing.
  if (!last || sourceOf(last.drawing) !== now || isIn(before) === isIn(now)) return;
  // The fader stays in the list while it is missing, so that the button can return with it.
  undoButton.hidden = !isIn(now);
  if (isIn(now)) say(`“${last.name}” stands on every screen.`, "good");
  else say(`“${last.name}” has gone: the drawing was saved without it.`, "bad");
});
// The remembered faders belong to drawings of the project that is being left.
onProject("opening", () => {
  placed = [];
  sidebar.close();
});
