import { areAnimationsFrozen, freezeAnimations, onFrozen } from "../../animation/animationClock.ts";
import { setEditMode } from "../../contributions/editMode.ts";
import { takeInkTool } from "../../contributions/ink/tools.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { cueEditor } from "../../state/cueEditor.ts";
import { scoreDrawing } from "../../state/geometry.ts";
import { modes } from "../../state/modes.ts";
import { pageView } from "../../state/pageView.ts";
import { button } from "../../ui/dialogCard.ts";
import { hasTravelled } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";
import { registerEscapeLayer } from "../../ui/escape.ts";
import { keepsPresses } from "../../ui/ownPresses.ts";
import { closeSidebar, editCues, turnSidebarFrom } from "./cueSidebar.ts";
import { elementsAt } from "./elementsAt.ts";

/**
 * The editor of cues: while it is on, a press on the score chooses an element and plays nothing. A drag still moves the
 * score.
 */
const SCORE = "#scoreContainer, #singlePage-container";
/** What a composer moves while the editor is on. */
const HANDLES = ".dsl-extent-hit";

let mode: Scope | null = null;
/** What the last press could mean, and which of it was shown. */
let last: { readonly elements: readonly Element[]; readonly index: number } | null = null;

/** What moves is hard to press. */
const freeze = button("Freeze", () => freezeAnimations(!areAnimationsFrozen()), {
  ...{ class: "button button--small", title: "Freeze animations (Shift+F)" },
});
const showFrozen = () => {
  freeze.classList.toggle("active", areAnimationsFrozen());
  freeze.setAttribute("aria-pressed", String(areAnimationsFrozen()));
};
onFrozen(showFrozen);
showFrozen();

const bar = element(
  "div",
  { id: "dsl-inspector-bar", role: "status" },
  element("span", {}, "Press an element to edit its cue"),
  freeze,
  button("Done", toggleDslInspector, { class: "button button--small" }),
);

export function toggleDslInspector(): void {
  const isOn = !cueEditor.dslInspectorActive;
  cueEditor.dslInspectorActive = isOn;
  document.documentElement.classList.toggle("editing-cues", isOn);
  mode?.dispose();
  mode = null;
  if (!isOn) {
    bar.remove();
    closeSidebar();
    return;
  }
  if (modes.annotationEditMode) setEditMode(false);
  takeInkTool(null);
  mode = makeScope();
  takePresses(mode.signal);
  // Outlines of drawn elements count in units of the drawing.
  const pxPerUnit = screenMatrix(shownDrawing())?.a || 1;
  document.documentElement.style.setProperty("--cue-outline", `${1.5 / pxPerUnit}px`);
  document.body.append(bar);
}

function takePresses(signal: AbortSignal): void {
  let press: PointerEvent | null = null;
  const options = { capture: true, signal };
  addEventListener(
    "pointerdown",
    (event) => {
      press = isForEditor(event) && event.isPrimary && event.button === 0 ? event : null;
      // Its cue, fader or note would take it.
      if (press && event.target instanceof Element && keepsPresses(event.target)) event.stopPropagation();
    },
    options,
  );
  addEventListener(
    "pointerup",
    (event) => {
      if (press?.pointerId === event.pointerId && !hasTravelled(press, event)) choose(event);
      press = null;
    },
    options,
  );
  for (const type of ["click", "dblclick", "contextmenu"] as const)
    addEventListener(
      type,
      (event) => {
        if (!isForEditor(event)) return;
        event.preventDefault();
        event.stopPropagation();
      },
      options,
    );
}

function isForEditor({ target }: Event): boolean {
  return target instanceof Element && target.closest(SCORE) !== null && !target.closest(HANDLES);
}

/** Another press at the same place means what lies below. */
function choose(place: PointerEvent): void {
  const drawing = shownDrawing();
  if (!drawing) return;
  const elements = elementsAt(place, drawing);
  const isSame =
    last?.elements.length === elements.length && elements.every((each, at) => each === last?.elements[at]);
  const index = isSame && last ? (last.index + 1) % elements.length : 0;
  last = { elements, index };
  turnSidebarFrom(place);
  editCues(elements, drawing, index);
}

function shownDrawing(): Element | null {
  return pageView.pageState.mode === "page" ? document.querySelector("#pageSVG") : scoreDrawing();
}

registerEscapeLayer({
  ...{ id: "dsl-inspector", tier: "mode" },
  isActive: () => cueEditor.dslInspectorActive,
  dismiss: toggleDslInspector,
});
