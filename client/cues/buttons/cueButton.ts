import { fireCue } from "../../engine/fireCue.ts";
import type { CueOf, CueValue } from "../../parser/ast.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import { element } from "../../ui/element.ts";
import { watchPresses } from "../../ui/presses.ts";
import { markToggle } from "./toggleIndicators.ts";

/** What `style(…)` may set. Plain numbers are in units of the drawing, so that zoom keeps the look. */
const STYLES: Readonly<Record<string, string>> = {
  background: "background-color",
  bg: "background-color",
  border: "border-color",
  color: "color",
  font: "font-family",
  opacity: "opacity",
  radius: "border-radius",
  size: "font-size",
  weight: "font-weight",
};
const LENGTHS: ReadonlySet<string> = new Set(["border-radius", "font-size"]);

/** The shape that a button with a label takes the place of. */
const PLACEHOLDER = "velmora-button-placeholder";

/** Builds the button of a `button(…)` cue. One without a label, or with `mode:overlay`, leaves the drawn shape in sight. */
export function makeCueButton(shape: Element, { label, triggerAst, opt }: CueOf<"cueButton">): HTMLElement {
  const showsShape = label === "" || opt.mode === "overlay";
  const tooltip = typeof opt.tooltip === "string" ? opt.tooltip : undefined;
  const button = element(
    "button",
    {
      type: "button",
      class: showsShape ? "velmora-cue-button velmora-cue-button--clear" : "velmora-cue-button",
      title: tooltip,
      "aria-label": label ? undefined : (tooltip ?? triggerAst.type.replace("cue", "")),
    },
    label,
  );
  button.style.setProperty("--letters", String(label.length || 1));
  applyStyle(button, opt.style);
  markToggle(button, triggerAst);
  if (!showsShape) {
    shape.classList.add(PLACEHOLDER);
    scopeOf(shape).add(() => shape.classList.remove(PLACEHOLDER));
  }

  const fire = () => void byHand(() => fireCue(triggerAst, { element: shape, force: true }));
  watchPresses(button, scopeOf(shape), { click: fire });
  // From the keyboard comes a click without a pointer.
  button.addEventListener("click", ({ detail }) => detail === 0 && fire());
  // Pressed by hand, a button leaves the keys to the score.
  button.addEventListener("mousedown", (event) => event.preventDefault());
  return button;
}

function applyStyle(button: HTMLElement, written: CueValue | undefined): void {
  if (typeof written !== "object" || written === null) return;
  for (const [key, value] of Object.entries(written)) {
    const property = STYLES[key];
    if (!property) continue;
    const isLength = typeof value === "number" && LENGTHS.has(property);
    button.style.setProperty(
      property,
      isLength ? `calc(${value} * var(--drawing-unit, 1px))` : String(value),
    );
  }
}
