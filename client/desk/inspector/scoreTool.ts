import { areAnimationsFrozen, freezeAnimations, onFrozen } from "../../animation/animationClock.ts";
import { setEditMode } from "../../contributions/editMode.ts";
import { takeInkTool } from "../../contributions/ink/tools.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { type CueEditorState, cueEditor } from "../../state/cueEditor.ts";
import { modes } from "../../state/modes.ts";
import { onProject } from "../../state/projectLife.ts";
import { button } from "../../ui/dialogCard.ts";
import { hasTravelled, type PointerPlace } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";
import { registerEscapeLayer } from "../../ui/escape.ts";
import { keepsPresses } from "../../ui/ownPresses.ts";
import { shownDrawing } from "./shownDrawing.ts";

/**
 * An author's tool: while it is in the hand, a press on the score chooses something and plays nothing. A drag still
 * moves the score. A strip below the bar says what a press does now.
 */
export interface ScoreTool {
  readonly hint: string;
  /** In the strip, before the one that ends it. */
  readonly buttons?: readonly HTMLElement[];
  press(place: PointerPlace): void;
  /** However it was laid down. */
  end?(): void;
}

const SCORE = "#scoreContainer, #singlePage-container";
/** What an author uses with any tool: the ends of extents, and the rings by which groups are chosen. */
const HANDLES = ".dsl-extent-hit, .velmora-polygon-selector-hit";

let tool: ScoreTool | null = null;
/** One press that a tool or a panel waits for. */
let step: ScoreTool | null = null;
let holding: Scope | null = null;

/** What moves is hard to press. */
const freeze = button("Freeze", () => freezeAnimations(!areAnimationsFrozen()), {
  class: "button button--small",
  title: "Freeze animations (Shift+F)",
});
const showFrozen = () => {
  freeze.classList.toggle("active", areAnimationsFrozen());
  freeze.setAttribute("aria-pressed", String(areAnimationsFrozen()));
};
onFrozen(showFrozen);
showFrozen();

const strip = element("div", { id: "dsl-inspector-bar", role: "status" });

/** Takes a tool into the hand in place of the one before; null lays it down. */
export function takeTool(name: CueEditorState["tool"], next: ScoreTool | null): void {
  const before = tool;
  step?.end?.();
  step = null;
  tool = next;
  cueEditor.tool = next && name;
  before?.end?.();
  follow();
}

/** Lets the next press on the score answer a question. The tool in the hand waits until then. */
export function awaitPress(hint: string, answer: (place: PointerPlace) => void): void {
  step = {
    hint,
    press(place) {
      callOffPress();
      answer(place);
    },
  };
  follow();
}

function callOffPress(): void {
  step = null;
  follow();
}

function follow(): void {
  const current = step ?? tool;
  cueEditor.dslInspectorActive = current !== null;
  document.documentElement.classList.toggle("editing-cues", current !== null);
  document.documentElement.classList.toggle("choosing-place", step !== null);
  if (!current) {
    strip.remove();
    holding?.dispose();
    holding = null;
    return;
  }
  strip.replaceChildren(
    element("span", {}, current.hint),
    ...(current.buttons ?? []),
    freeze,
    step
      ? button("Cancel", callOffPress, { class: "button button--small" })
      : button("Done", () => takeTool(null, null), { class: "button button--small" }),
  );
  if (holding) return;
  if (modes.annotationEditMode) setEditMode(false);
  takeInkTool(null);
  holding = makeScope();
  takePresses(holding.signal);
  // Outlines of drawn elements count in units of the drawing.
  const pxPerUnit = screenMatrix(shownDrawing())?.a || 1;
  document.documentElement.style.setProperty("--cue-outline", `${1.5 / pxPerUnit}px`);
  document.body.append(strip);
}

function takePresses(signal: AbortSignal): void {
  let press: PointerEvent | null = null;
  const options = { capture: true, signal };
  addEventListener(
    "pointerdown",
    (event) => {
      press = isOnScore(event) && event.isPrimary && event.button === 0 ? event : null;
      // Its cue, fader or note would take it.
      if (press && event.target instanceof Element && keepsPresses(event.target)) event.stopPropagation();
    },
    options,
  );
  addEventListener(
    "pointerup",
    (event) => {
      if (press?.pointerId === event.pointerId && !hasTravelled(press, event)) {
        useUpClick(event);
        (step ?? tool)?.press(event);
      }
      press = null;
    },
    options,
  );
  for (const type of ["click", "dblclick", "contextmenu"] as const)
    addEventListener(
      type,
      (event) => {
        if (!isOnScore(event)) return;
        event.preventDefault();
        event.stopPropagation();
      },
      options,
    );
}

/** What opens by a press may lie under the finger, and would get the click that ends it. */
function useUpClick({ pointerType }: PointerEvent): void {
  const next = new AbortController();
  const options = { capture: true, passive: false, signal: next.signal };
  const useUp = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    next.abort();
  };
  addEventListener(pointerType === "touch" ? "touchend" : "click", useUp, options);
  addEventListener("pointerdown", () => next.abort(), options);
}

function isOnScore({ target }: Event): boolean {
  return target instanceof Element && target.closest(SCORE) !== null && !target.closest(HANDLES);
}

registerEscapeLayer({
  id: "score-tool-step",
  tier: "substate",
  isActive: () => step !== null,
  dismiss: callOffPress,
});
registerEscapeLayer({
  id: "score-tool",
  tier: "mode",
  isActive: () => tool !== null,
  dismiss: () => takeTool(null, null),
});
onProject("opening", callOffPress);
