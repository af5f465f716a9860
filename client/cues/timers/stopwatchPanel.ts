import { watchFrame } from "../../core/frame.ts";
import { publishState } from "../../core/pageGlobals.ts";
import { onProject } from "../../state/followedProject.ts";
import { writeClock } from "../../transport/performanceTime.ts";
import { element } from "../../ui/element.ts";
import { registerEscapeLayer } from "../../ui/escape.ts";
import { showPagePart } from "../../ui/pageParts.ts";
import { controlStopwatch, isStopwatchInHand, isStopwatchRunning, readStopwatch } from "./stopwatch.ts";

const TIME_ID = "stopwatch-time";

let panel: HTMLElement | null = null;
let openedFrom: HTMLElement | null = null;

/** A press on one of the times in the bar fills the screen with the stopwatch, to be read from a distance. */
export function setupStopwatchFullscreenToggle(): void {
  showPagePart("transport-time");
  for (const id of ["transport-time", "stopwatch-display"]) {
    const display = document.getElementById(id);
    display?.addEventListener("click", () => openPanel(display));
  }
  // Nobody has it in hand there.
  onProject("another", () =>
    document.getElementById("stopwatch-display")?.setAttribute("data-needs", "stopwatch"),
  );
  watchFrame("styles", ({ now }) => {
    if (isStopwatchInHand()) {
      showPagePart("stopwatch");
      writeClock("stopwatch-display", readStopwatch(now));
    }
    if (panel) updatePanel(now);
  });
}

function openPanel(from: HTMLElement): void {
  if (panel) return;
  openedFrom = from;
  const run = button("Start", () => controlStopwatch(isStopwatchRunning() ? "pause" : "start"));
  run.id = "stopwatch-run";
  const close = button("Close", closePanel);
  panel = element(
    "div",
    { id: "stopwatch-panel", role: "dialog", "aria-modal": "true", "aria-label": "Stopwatch" },
    element("div", { id: TIME_ID, role: "timer" }),
    element(
      "div",
      { class: "stopwatch-buttons" },
      run,
      button("Reset", () => controlStopwatch("reset")),
      close,
    ),
  );
  document.body.append(panel);
  updatePanel(performance.now());
  run.focus();
}

function closePanel(): void {
  panel?.remove();
  panel = null;
  openedFrom?.focus();
}

function updatePanel(now: number): void {
  writeClock(TIME_ID, readStopwatch(now));
  const run = document.getElementById("stopwatch-run");
  const text = isStopwatchRunning() ? "Pause" : "Start";
  if (run && run.textContent !== text) run.textContent = text;
}

function button(text: string, press: () => void): HTMLButtonElement {
  const made = element("button", { type: "button", class: "button" }, text);
  made.addEventListener("click", press);
  return made;
}

registerEscapeLayer({
  id: "stopwatch",
  tier: "overlay",
  isActive: () => panel !== null,
  dismiss: closePanel,
});
publishState<{ __stopwatchFullscreen: boolean }>({ __stopwatchFullscreen: { get: () => panel !== null } });
