import { reasonOf } from "../../core/askServer.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { buildPad, elementWithin } from "../../cues/controlXY/buildPad.ts";
import { padPresets } from "../../presets/controlXYPresets.ts";
import { loadItems } from "../../presets/items/savedItems.ts";
import { makeLauncherBar } from "../../presets/launcher/launcherBar.ts";
import { keepReferencesApart } from "../../score/drawing/ownIds.ts";
import { prepareDrawing } from "../../score/drawing/prepareDrawing.ts";
import { boxWithin } from "../../score/svgCoords.ts";
import { element } from "../../ui/element.ts";
import { BEARERS, type DrawnPad, findPads } from "./findPads.ts";
import { BUTTONS, shareWindow } from "./padCells.ts";
import { stretchGround } from "./stretchGround.ts";

/** A tablet that is turned takes a moment. */
const TURNED_MS = 200;

/**
 * Fills a window with the control pads of the project that the address names, for hands that play them beside the
 * score. They are the same as in there: whoever moves one moves everybody's.
 */
export async function showControlXY(): Promise<void> {
  const room = document.getElementById("scoreContainer");
  if (!room) return;
  const say = (text: string) => room.replaceChildren(element("p", {}, text));
  const project = new URLSearchParams(location.search).get("project");
  if (!project) {
    say("Add ?project= and the name of a project to the address: its control pads will be here.");
    return;
  }
  try {
    const [pads] = await Promise.all([findPads(project), loadItems(project)]);
    if (pads.length > 0) fillWindow(room, pads);
    else say(`“${project}” has no control pads.`);
  } catch (error) {
    say(`The control pads of “${project}” cannot be shown: ${reasonOf(error)}`);
  }
}

/** Anew whenever the window has another shape: the places of all handles are known. */
function fillWindow(room: HTMLElement, pads: readonly DrawnPad[]): void {
  let shown = makeScope();
  let turned: ReturnType<typeof setTimeout> | undefined;

  function show(): void {
    shown.dispose();
    shown = makeScope();
    const { columns, isLow } = shareWindow(pads.length, innerWidth, innerHeight);
    room.style.setProperty("--columns", String(columns));
    room.classList.add("pads");
    room.classList.toggle("pads--low", isLow);
    const cells = pads.map(() => element("section", { class: "pad-cell" }));
    room.replaceChildren(...cells);
    for (const [index, pad] of pads.entries()) {
      const cell = cells[index]!;
      const width = isLow ? BUTTONS.width : cell.clientWidth;
      showPad(pad, cell, width, shown);
    }
  }

  function showLater(): void {
    clearTimeout(turned);
    turned = setTimeout(() => (isHeld(room) ? showLater() : show()), TURNED_MS);
  }

  show();
  addEventListener("resize", showLater);
}

const isHeld = (room: HTMLElement) => room.querySelector(".controlxy-handle--active") !== null;

/** Each has a copy of its drawing to itself, of which no more is seen than the pad. `width` is that of its buttons. */
function showPad(
  { settings, drawing, index, address }: DrawnPad,
  cell: HTMLElement,
  width: number,
  scope: Scope,
): void {
  const { uid, launcher, handles } = settings;
  const copy = document.importNode(drawing, true);
  void prepareDrawing(copy, address);
  keepReferencesApart(copy);
  const field = element("div", { class: "pad-field" }, copy);
  cell.append(field);
  if (launcher) cell.append(makeLauncherBar(padPresets, uid, { ...launcher, width }, scope));
  const bearer = copy.querySelectorAll(BEARERS)[index]!;
  const bounds = settings.bounds === null ? bearer : elementWithin(bearer, settings.bounds);
  if (!(bounds instanceof SVGGraphicsElement)) {
    cell.remove();
    return;
  }
  const find = (id = "") => elementWithin(bounds, id);
  const points = handles.flatMap(({ id }) => find(id) ?? []);
  const knobs = handles.flatMap(({ knob }) => find(knob?.id) ?? []);
  fill(field, copy, bounds, points, knobs);
  buildPad(bounds, { ...settings, launcher: null }, scope);
}

/** Gives the pad the shape of its field, with room around it for handles on its edge. */
function fill(
  field: HTMLElement,
  copy: SVGSVGElement,
  bounds: SVGGraphicsElement,
  points: readonly SVGGraphicsElement[],
  knobs: readonly SVGGraphicsElement[],
): void {
  const { clientWidth, clientHeight } = field;
  const { x, y, width, height } = boxWithin(bounds, copy);
  const margin = largest(points, copy) / 2 + largest(knobs, copy);
  const scale = Math.min(clientWidth / (width + 2 * margin), clientHeight / (height + 2 * margin));
  const [across, down] = [clientWidth / scale, clientHeight / scale];
  const stretch = new DOMMatrix()
    .translate(x, y)
    .scale((across - 2 * margin) / width, (down - 2 * margin) / height)
    .translate(-x, -y);
  stretchGround(copy, stretch, [...points, ...knobs]);
  copy.setAttribute("viewBox", [x - margin, y - margin, across, down].join(" "));
}

function largest(shapes: readonly SVGGraphicsElement[], copy: SVGSVGElement): number {
  const sizes = shapes
    .map((shape) => boxWithin(shape, copy))
    .map(({ width, height }) => Math.max(width, height));
  return Math.max(0, ...sizes);
}
