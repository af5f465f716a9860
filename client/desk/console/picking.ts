/*
 * Lets a click on the score choose the target. While picking holds a scope, listeners on the
 * window keep presses from the score, mark what lies under the pointer and turn the first click
 * outside the console into a target. The button, Escape and the closing of the console all end in
 * stopPicking, which disposes the scope and with it the listeners.
 */
import { hitLabels } from "../../animation/labels/hitLabels.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { button } from "../../ui/dialogCard.ts";
import { registerEscapeLayer } from "../../ui/escape.ts";
import { logOutput } from "./consoleLog.ts";
import { insertTargetPrefix } from "./editors.ts";
import { inOneLine } from "./expressions.ts";
import { setTarget, targetInput, writtenCueOf } from "./target.ts";

/** With these the score would answer a click before it has become one. */
const PRESSES = ["pointerdown", "pointerup", "mousedown", "mouseup", "touchstart", "touchend"] as const;

export const pickButton = button("pick", togglePicking, { class: "button button--small" });

/** Lasts while a click on the score chooses a target. */
let picking: Scope | null = null;
/**
 * The one element that wears the mark, remembered so that the mark can be taken off again.
 */
let highlighted: Element | null = null;

export function togglePicking(): void {
  if (picking) stopPicking();
  else startPicking();
}

function startPicking(): void {
  picking = makeScope();
  pickButton.classList.add("picking");
  // Capturing on the window comes before the listeners of the score's own elements.
  const options = { capture: true, signal: picking.signal };
  const keep = (event: Event) => {
    // Presses on the console pass, so that its buttons and fields go on working.
    if (!isOnConsole(event)) event.stopPropagation();
  };
  for (const type of PRESSES) addEventListener(type, keep, options);
  addEventListener("click", pick, options);
  addEventListener(
    "pointerover",
    (event) => highlight(isOnConsole(event) ? null : elementUnder(event)),
    options,
  );
  addEventListener("pointerout", () => highlight(null), options);
  logOutput("pick mode -- click an SVG element");
}

/**
 * May be called when nothing is being picked, as happens whenever the console closes.
 */
export function stopPicking(): void {
  picking?.dispose();
  picking = null;
  pickButton.classList.remove("picking");
  highlight(null);
}

function pick(event: MouseEvent): void {
  if (isOnConsole(event)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  const target = elementUnder(event);
  stopPicking();
  // A click that finds nothing has ended the mode as well, and leaves the former target in place.
  if (!target) return;
  // The uid comes first, then the id, then the tag name, so the label of a nameless circle is
  // circle. An empty attribute counts as missing.
  const label = inOneLine(target.getAttribute("data-anim-uid") || target.id || target.tagName);
  targetInput.value = label;
  setTarget(target, label);
  insertTargetPrefix(label, writtenCueOf(target));
}

function highlight(target: Element | null): void {
  highlighted?.classList.remove("livecode-highlight");
  highlighted = target;
  target?.classList.add("livecode-highlight");
}

function isOnConsole({ target }: Event): boolean {
  return target instanceof Element && target.closest("#livecode-panel") !== null;
}

function elementUnder({ target, clientX, clientY }: MouseEvent): Element | null {
  return target instanceof Element ? findMeaningfulElement(target, clientX, clientY) : null;
}

/** What an animation or a cue belongs to: here, under a label, or under whatever else lies over the score. */
function findMeaningfulElement(element: Element, x: number, y: number): Element | null {
  const label = hitLabels.find(({ hit }) => hit.contains(element));
  // The nearest answer wins: the element or an ancestor, then the animation whose label was hit,
  // then whatever lies at this point, from the top down. The last step finds a shape that
  // something without a cue covers.
  return (
    walkForCue(element) ??
    velmoraAnimRegistry[label?.uid ?? ""]?.el ??
    document
      .elementsFromPoint(x, y)
      .reduce<Element | null>((found, below) => found ?? walkForCue(below), null)
  );
}

function walkForCue(element: Element): Element | null {
  // The search begins with the element itself. A data-velmora without a parenthesis holds no call
  // and is passed over.
  return element.closest('[data-anim-uid], [data-velmora*="("]');
}

registerEscapeLayer({
  id: "console-picking",
  tier: "substate",
  // Escape is taken only while picking lasts.
  isActive: () => picking !== null,
  dismiss: stopPicking,
});
