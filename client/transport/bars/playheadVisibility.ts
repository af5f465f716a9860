import { publish } from "../../core/pageGlobals.ts";
import { announce } from "../../core/windowEvents.ts";
import { hidePlayheadHandle, showPlayheadHandle } from "../../score/playheadOffset.ts";
import { chooseForScreen, onPreference } from "../../state/preferences.ts";
import { showPagePart } from "../../ui/pageParts.ts";

/** What of the playhead and the zone around it shows, in the order of the button that goes through them. */
const STATES = {
  both: { playhead: true, playzone: true, shows: "Playhead + Playzone", line: 1, zone: 0.3 },
  playhead: { playhead: true, playzone: false, shows: "Playhead only", line: 1, zone: 0 },
  playzone: { playhead: false, playzone: true, shows: "Playzone only", line: 0.2, zone: 0.5 },
  none: { playhead: false, playzone: false, shows: "Neither", line: 0.2, zone: 0 },
} as const;

type State = keyof typeof STATES;

const ORDER = Object.keys(STATES) as State[];

let state: State = "both";

export function initPlayheadToggle(): void {
  const button = document.getElementById("playhead-toggle-button");
  if (!button) {
    console.warn("[playheadToggle] Button #playhead-toggle-button not found");
    return;
  }
  button.addEventListener("click", cyclePlayheadVisibility);
  showPagePart("playhead-toggle");
}

export function cyclePlayheadVisibility(): void {
  show(ORDER[(ORDER.indexOf(state) + 1) % ORDER.length]!);
  chooseForScreen("playheadVisibility", state);
}

export function setPlayheadVisibility(wanted: unknown): void {
  const known = ORDER.find((name) => name === wanted);
  if (known) show(known);
  else console.warn(`[playheadToggle] Invalid state: ${wanted}`);
}

function show(next: State): void {
  state = next;
  const { playhead, playzone, shows, line, zone } = STATES[state];
  setOpacity("playhead", playhead);
  setOpacity("playzone", playzone);
  if (playhead) showPlayheadHandle();
  else hidePlayheadHandle();

  const title = `Showing: ${shows} (click to cycle)`;
  const button = document.getElementById("playhead-toggle-button");
  if (button) Object.assign(button, { title, ariaLabel: title }).dataset.state = state;
  document.getElementById("playhead-icon-line")?.setAttribute("opacity", String(line));
  document.getElementById("playhead-icon-zone")?.setAttribute("opacity", String(zone));
  announce("velmora:playheadVisibility", { state, playheadVisible: playhead, playzoneVisible: playzone });
}

/** Shown, it has whatever opacity its own style gives it. */
function setOpacity(id: string, isShown: boolean): void {
  const element = document.getElementById(id);
  if (element) element.style.opacity = isShown ? "" : "0";
}

onPreference("playheadVisibility", show);
publish({ setPlayheadVisibility });
