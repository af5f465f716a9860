import { publish } from "../../core/pageGlobals.ts";
import { announce } from "../../core/windowEvents.ts";
import { hidePlayheadHandle, showPlayheadHandle } from "../../score/playheadOffset.ts";
import { chooseForScreen, onPreference } from "../../state/preferences.ts";
import { tellSwitched } from "../../ui/switches.ts";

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

export function cyclePlayheadVisibility(): void {
  show(ORDER[(ORDER.indexOf(state) + 1) % ORDER.length]!);
  chooseForScreen("playheadVisibility", state);
}

function setPlayheadVisibility(wanted: unknown): void {
  const known = ORDER.find((name) => name === wanted);
  if (known) show(known);
  else console.warn(`[playheadToggle] Invalid state: ${wanted}`);
}

function show(next: State): void {
  state = next;
  const { playhead, playzone } = STATES[state];
  setOpacity("playhead", playhead);
  setOpacity("playzone", playzone);
  if (playhead) showPlayheadHandle();
  else hidePlayheadHandle();
  tellSwitched();
  announce("velmora:playheadVisibility", { state, playheadVisible: playhead, playzoneVisible: playzone });
}

export const tellPlayheadVisibility = (): string => `Showing: ${STATES[state].shows} (click to cycle)`;

/** Shows the state on the button's sign, a small playhead in its zone. */
export function showPlayheadVisibility(button: HTMLElement): void {
  const { line, zone } = STATES[state];
  button.dataset.state = state;
  button.querySelector("#playhead-icon-line")?.setAttribute("opacity", String(line));
  button.querySelector("#playhead-icon-zone")?.setAttribute("opacity", String(zone));
}

/** Hides an element, or shows it with whatever opacity its own style gives it. */
function setOpacity(id: string, isShown: boolean): void {
  const element = document.getElementById(id);
  if (element) element.style.opacity = isShown ? "" : "0";
}

// A piece that opens as the last one stood has nothing to show anew, and no handle to offer.
onPreference("playheadVisibility", (wanted) => {
  if (wanted !== state) show(wanted);
});
publish({ setPlayheadVisibility });
