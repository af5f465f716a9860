import { reasonOf } from "../../core/askServer.ts";
import { elementWithin } from "../../cues/controlXY/buildPad.ts";
import { handleControlXYCue } from "../../cues/controlXY/controlXY.ts";
import { loadItems } from "../../presets/items/savedItems.ts";
import { keepReferencesApart } from "../../score/drawing/ownIds.ts";
import { prepareDrawing } from "../../score/drawing/prepareDrawing.ts";
import { boxWithin } from "../../score/svgCoords.ts";
import { element } from "../../ui/element.ts";
import { BEARERS, type DrawnPad, findPads } from "./findPads.ts";

/** Around a pad for what lies on its edge, and below it for its presets; as shares of its shorter side. */
const MARGIN = 0.12;
const LAUNCHER = 0.32;
/** In px. */
const LARGE = 10_000;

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
    const shown = pads.filter((pad) => showPad(pad, room));
    if (shown.length === 0) say(`“${project}” has no control pads.`);
  } catch (error) {
    say(`The control pads of “${project}” cannot be shown: ${reasonOf(error)}`);
  }
}

/** Each has a copy of its drawing to itself, of which no more is seen than the pad. */
function showPad({ cue, settings, drawing, index, address }: DrawnPad, room: HTMLElement): boolean {
  const copy = document.importNode(drawing, true);
  void prepareDrawing(copy, address);
  keepReferencesApart(copy);
  room.append(copy);
  const bearer = copy.querySelectorAll(BEARERS)[index]!;
  const bounds = settings.bounds === null ? bearer : elementWithin(bearer, settings.bounds);
  if (bounds instanceof SVGGraphicsElement) {
    const { x, y, width, height } = boxWithin(bounds, copy);
    const side = Math.min(width, height);
    const margin = side * MARGIN;
    const below = settings.launcher ? side * LAUNCHER : margin;
    const view = [x - margin, y - margin, width + 2 * margin, height + margin + below];
    copy.setAttribute("viewBox", view.join(" "));
    // Larger than any window, which makes it smaller: it fills its place, and shows nothing beside the pad.
    const scale = LARGE / Math.min(view[2]!, view[3]!);
    copy.setAttribute("width", String(view[2]! * scale));
    copy.setAttribute("height", String(view[3]! * scale));
    handleControlXYCue(bearer, cue.args);
    return true;
  }
  copy.remove();
  return false;
}
