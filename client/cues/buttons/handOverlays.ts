import { behaviourOf } from "../../engine/defineCue.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { onMeasuring, onScanned } from "../../engine/scanHooks.ts";
import type { CueAst, CueOf } from "../../parser/ast.ts";
import { isSwitchedOn } from "../../parser/cueParameter.ts";
import { addDragHandle } from "../../score/dragging.ts";
import { DRAG_AREA } from "../../score/dragToken.ts";
import { layOver } from "../../score/overlays.ts";
import { bindAudioCueGestures } from "../../sound/audioCueGestures.ts";
import { soundStateOf } from "../../sound/soundState.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import { element as makeElement } from "../../ui/element.ts";
import { watchPresses } from "../../ui/presses.ts";
import { makeCueButton } from "./cueButton.ts";

/** What performers press in a score: buttons, cues with `click:1` or `drag-click:1`, and panels that they move. */

/** By element, in the order of the drawing, what the scan under way has found. */
let found = new Map<Element, CueAst[]>();

/** Elements whose area stands, until their cues change or go. */
const covered = new WeakSet<Element>();

onMeasuring((cues) => {
  found = new Map(cues.map(({ element }) => [element, []]));
  for (const { element, cue } of cues) found.get(element)?.push(cue);
});

onScanned((root) => {
  // A panel can be moved without a cue of its own. One whose cues were not read this time keeps its area.
  for (const element of root.querySelectorAll(`[${DRAG_AREA}]`))
    if (!found.has(element) && !covered.has(element)) found.set(element, []);
  for (const [element, cues] of found) buildOverlaysFor(element, cues);
  found.clear();
});

function buildOverlaysFor(element: Element, cues: readonly CueAst[]): void {
  const button = cues.find((cue): cue is CueOf<"cueButton"> => cue.type === "cueButton");
  if (button) {
    const made = makeCueButton(element, button);
    addDragHandle(element, made);
    layOver(element, made);
  }
  const area = makeArea(element, cues);
  if (!area) return;
  layOver(element, area);
  covered.add(element);
  scopeOf(element).add(() => covered.delete(element));
}

/** Whether a cue has no use for an area: `click:1` on a notation speaks of its notes, which would lie beneath one. */
function isNeverFired({ type }: CueAst): boolean {
  const behaviour = behaviourOf(type);
  return behaviour !== undefined && !behaviour.fire;
}

/** One area for all that a hand can do with an element: what does not move is a click. */
function makeArea(element: Element, cues: readonly CueAst[]): HTMLElement | null {
  const isClicked = (cue: CueAst) => isSwitchedOn(cue, "click") && !isNeverFired(cue);
  const isDragClicked = (cue: CueAst) => isSwitchedOn(cue, "drag-click") && !isNeverFired(cue);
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
        for (const cue of fired) byHand(() => fireCue(cue, { element, force: true }));
      },
    });
  }
  addDragHandle(element, area);
  return area;
}
