import { fireCue } from "../../engine/fireCue.ts";
import { onMeasuring, onScanned } from "../../engine/scanHooks.ts";
import type { CueAst, CueOf } from "../../parser/ast.ts";
import { isSwitchedOn } from "../../parser/cueParameter.ts";
import { DRAG_AREA } from "../../score/dragToken.ts";
import { layOver } from "../../score/overlays.ts";
import { addDragHandle } from "../../score/preProcessDrag.ts";
import { bindAudioCueGestures } from "../../sound/audioCueGestures.ts";
import { soundStateOf } from "../../sound/soundState.ts";
import { endCueScope, scopeOf } from "../../state/cueScope.ts";
import { element as makeElement } from "../../ui/element.ts";
import { watchPresses } from "../../ui/presses.ts";
import { makeCueButton } from "./cueButton.ts";

/** What performers press in a score: buttons, cues with `click:1` or `drag-click:1`, and panels that they move. */

/** By element, in the order of the drawing, what the scan under way has found. */
let found = new Map<Element, CueAst[]>();

onMeasuring((cues) => {
  found = new Map(cues.map(({ element }) => [element, []]));
  for (const { element, cue } of cues) found.get(element)?.push(cue);
});

onScanned((root) => {
  for (const element of root.querySelectorAll(`[${DRAG_AREA}]`)) {
    if (found.has(element)) continue;
    // A panel without a cue of its own is read anew all the same.
    endCueScope(element);
    found.set(element, []);
  }
  for (const [element, cues] of found) buildOverlaysFor(element, cues);
  found.clear();
});

function buildOverlaysFor(element: Element, cues: readonly CueAst[]): void {
  const button = cues.find((cue): cue is CueOf<"cueButton"> => cue.type === "cueButton");
  if (button) layOver(element, makeCueButton(element, button));
  const area = makeArea(element, cues);
  if (area) layOver(element, area);
}

/** One area for all that a hand can do with an element: what does not move is a click. */
function makeArea(element: Element, cues: readonly CueAst[]): HTMLElement | null {
  const isClicked = (cue: CueAst) => isSwitchedOn(cue, "click");
  const isDragClicked = (cue: CueAst) => isSwitchedOn(cue, "drag-click");
  const clicked = cues.filter((cue) => isClicked(cue) || isDragClicked(cue));
  const isDragged = element.hasAttribute(DRAG_AREA);
  const kinds = [
    cues.some(isClicked) && "velmora-click-overlay",
    cues.some(isDragClicked) && "velmora-drag-click-overlay",
    isDragged && !cues.some(isDragClicked) && "velmora-drag-overlay",
  ].filter((kind) => kind !== false);
  if (kinds.length === 0) return null;

  const area = makeElement("div", { class: kinds.join(" ") });
  // A sound is paused and stopped by hand, too.
  const sound = clicked.find((cue) => cue === soundStateOf(element).clicked);
  if (sound) bindAudioCueGestures(element, area);
  const fired = clicked.filter((cue) => cue !== sound);
  if (fired.length > 0) {
    watchPresses(area, scopeOf(element), {
      click() {
        for (const cue of fired) fireCue(cue, { element, byClick: true, force: true });
      },
    });
  }
  if (isDragged) addDragHandle(element, area);
  return area;
}
