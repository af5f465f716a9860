/*
 * Opens a small panel near a fader where its value can be typed or picked from usual ones. The
 * panel lives in a child of the fader's scope, so it closes with the fader as well as after a
 * commit, on Escape or on a press outside. Disposing that scope is the one way to close it, and
 * removes the panel, its timer and its outside listener together.
 */
import type { Scope } from "../../../core/scope.ts";
import { afterFrames } from "../../../core/waitForFrames.ts";
import { nameForPeople } from "../../../score/drawnName.ts";
import { element } from "../../../ui/element.ts";
import { registerEscapeLayer } from "../../../ui/escape.ts";
import type { Fader } from "./fader.ts";

const ID = "o2p-val-input";
const USUAL_VALUES = ["0", "0.25", "0.5", "0.75", "1"];
/** Px of the window. */
const LEAST_WIDTH = 180;
const LIFT = 90;
const MARGIN = 4;
/** The press that has opened it may still be under way. */
const SETTLE_MS = 120;

let open: Scope | null = null;

/** Lets a performer type the value that a fader shows. There is one entry at a time. */
export function askForValue(fader: Fader, near: DOMRectReadOnly): void {
  const { element: shape, uid, start, end, share, moveTo, scope: life } = fader;
  const name = uid === shape.id ? nameForPeople(shape) || uid : uid;
  open?.dispose();
  const scope = life.child();
  open = scope;
  const commit = (value: number) => {
    // The value is a share of the fader's own part: with start 0.8 and end 0.2, 0.25 gives 0.65.
    moveTo(start + value * (end - start));
    scope.dispose();
  };

  const value = share.toFixed(3);
  const field = element("input", {
    type: "number",
    min: "0",
    max: "1",
    step: "0.001",
    inputmode: "decimal",
    value,
    "aria-label": name,
  });
  const form = element("form", {}, element("label", {}, `${name}:`, field));
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    // Number("") is 0, so an empty field would send the fader to its start; it closes the panel
    // instead.
    if (field.value === "") scope.dispose();
    else commit(Number(field.value));
  });
  const buttons = USUAL_VALUES.map((usual) => {
    const button = element("button", { type: "button", class: "button" }, usual);
    button.addEventListener("click", () => commit(Number(usual)));
    return button;
  });
  const entry = element("div", { id: ID, class: "panel" }, form, element("div", {}, ...buttons));
  entry.addEventListener("pointerdown", (event) => event.stopPropagation());
  entry.addEventListener("keydown", (event) => {
    // Keys typed here do not bubble on to the page's shortcuts, so Escape is handled on the spot.
    event.stopPropagation();
    if (event.key === "Escape") scope.dispose();
  });
  document.body.append(entry);
  const width = Math.max(LEAST_WIDTH, entry.offsetWidth + MARGIN);
  entry.style.left = `${Math.max(0, Math.min(near.left, innerWidth - width))}px`;
  // Goes above the fader but stays in the window: with a top of 60 and a lift of 90, -30 becomes
  // 4.
  entry.style.top = `${Math.max(MARGIN, near.top - Math.max(LIFT, entry.offsetHeight + MARGIN))}px`;
  scope.add(() => entry.remove());
  afterFrames(1, () => field.select());

  const listen = setTimeout(() => {
    const leave = (event: Event) => {
      if (!(event.target instanceof Node && entry.contains(event.target))) scope.dispose();
    };
    // Capture sees the press even if what lies under it stops the event.
    addEventListener("pointerdown", leave, { capture: true, signal: scope.signal });
  }, SETTLE_MS);
  scope.add(() => clearTimeout(listen));
}

registerEscapeLayer({
  id: ID,
  tier: "popup",
  // `open` keeps the last scope after closing, so its signal tells whether the panel is still
  // there.
  isActive: () => open?.signal.aborted === false,
  dismiss: () => open?.dispose(),
});
