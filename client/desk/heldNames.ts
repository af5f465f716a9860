import { hasTravelled } from "../ui/drag.ts";
import { element } from "../ui/element.ts";

const NAMED = ":is(#top-bar, #controls, .edit-tools) button[title]";
/** In the middle of a piece, a firm press on these must not be taken for a question. */
const URGENT = ".bar-group--transport button, #mute-button, #stop-audio-button";

const HOLD_MS = 600;
/** It can still be read once the finger has gone. */
const READ_MS = 2000;
const MARGIN = 8;

/** Fingers see no tooltips. A button that is held says what it is, and but for the urgent ones does nothing else. */
export function initHeldNames(): void {
  const name = element("div", { id: "held-name", role: "tooltip", hidden: true });
  document.body.append(name);
  let hiding: ReturnType<typeof setTimeout> | undefined;

  function show(button: HTMLElement): void {
    name.textContent = button.title;
    name.hidden = false;
    const { left, top, bottom, width } = button.getBoundingClientRect();
    const middle = left + width / 2 - name.offsetWidth / 2;
    name.style.left = `${Math.max(MARGIN, Math.min(middle, innerWidth - name.offsetWidth - MARGIN))}px`;
    // Under the button is the hand.
    const above = top - name.offsetHeight - MARGIN;
    name.style.top = `${above > MARGIN ? above : bottom + MARGIN}px`;
    // Its end would be the button's click.
    if (!button.matches(URGENT))
      button.addEventListener("touchend", (event) => event.preventDefault(), { once: true });
  }

  document.addEventListener("pointerdown", (start) => {
    name.hidden = true;
    const button = start.target instanceof Element && start.target.closest<HTMLElement>(NAMED);
    if (!button || start.pointerType !== "touch") return;
    const press = new AbortController();
    const { signal } = press;
    clearTimeout(hiding);
    const holding = setTimeout(() => show(button), HOLD_MS);
    const end = () => {
      for (const timer of [holding, hiding]) clearTimeout(timer);
      press.abort();
      hiding = setTimeout(() => (name.hidden = true), READ_MS);
    };
    for (const type of ["pointerup", "pointercancel"]) document.addEventListener(type, end, { signal });
    document.addEventListener("pointermove", (event) => hasTravelled(start, event) && end(), { signal });
  });
}
