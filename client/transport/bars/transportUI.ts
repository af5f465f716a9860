import { makeListeners } from "../../core/listeners.ts";
import { publish, publishFields } from "../../core/pageGlobals.ts";
import { menuState } from "../../state/menuState.ts";
import { modes } from "../../state/modes.ts";
import { onPageView } from "../../state/pageView.ts";
import { chooseForScreen, onPreference } from "../../state/preferences.ts";
import { tellSwitched } from "../../ui/switches.ts";
import { onPlayState } from "../playState.ts";

/**
 * The bars over the score. A pinned one stays; the other goes as the music begins, and comes for a double tap at its edge.
 */

export const barPins = { controlsPinned: true, topbarPinned: true };

interface Bar {
  readonly id: string;
  readonly pin: keyof typeof barPins;
  readonly preference: "pinControls" | "pinTopbar";
}

const CONTROLS: Bar = {
  id: "controls",
  pin: "controlsPinned",
  preference: "pinControls",
};
const TOP_BAR: Bar = { id: "top-bar", pin: "topbarPinned", preference: "pinTopbar" };
const BARS = [CONTROLS, TOP_BAR];

/** How long a bar stays after the performer last touched something else, and after the mouse has left it. */
const LATER_MS = 8000;
const LEFT_MS = 1000;

let hiding: ReturnType<typeof setTimeout> | undefined;

function shouldAutoHideControls(): boolean {
  return !barPins.controlsPinned && !menuState.__velmoraMenuActive;
}

function shouldAutoHideTopbar(): boolean {
  return !barPins.topbarPinned && !menuState.__velmoraMenuActive && !modes.audioObjectEditMode;
}

/** Hides each bar that may go. */
export function hideControls(): void {
  if (shouldAutoHideControls()) dismiss(CONTROLS, true);
  if (shouldAutoHideTopbar()) dismiss(TOP_BAR, true);
}

function hideControlsLater(delay = LATER_MS): void {
  keepBars();
  hiding = setTimeout(hideControls, delay);
}

function showControls(): void {
  for (const bar of BARS) dismiss(bar, false);
}

const calls = makeListeners<[bar: Element]>("[bars] A bar did not come back:");

/** Called when a performer asks for a bar by hand, whatever has taken it away. */
export const onBarCalled = calls.add;

function call(bar: Bar): void {
  dismiss(bar, false);
  const node = document.getElementById(bar.id);
  if (node) calls.tell(node);
}

export const showTopBarOnly = (): void => call(TOP_BAR);
export const showControlsOnly = (): void => call(CONTROLS);

/** Pins a bar, or lets go of it, and then it goes at once. */
function togglePin(bar: Bar): void {
  setPinned(bar, !barPins[bar.pin]);
  chooseForScreen(bar.preference, barPins[bar.pin]);
  dismiss(bar, !barPins[bar.pin]);
}

export const toggleControlsPin = (): void => togglePin(CONTROLS);
export const toggleTopBarPin = (): void => togglePin(TOP_BAR);

/** Lets the bars go by themselves; once, at the start of the page. */
export function initBars(): void {
  for (const bar of BARS) {
    document.getElementById(bar.id)?.addEventListener("pointerenter", keepBars);
    document.getElementById(bar.id)?.addEventListener("pointerleave", ({ pointerType }) => {
      if (pointerType === "mouse" && !barPins[bar.pin]) hideControlsLater(LEFT_MS);
    });
  }
  addEventListener("pointerdown", ({ pointerType, target }) => {
    if (pointerType === "mouse") return;
    if (isInBar(target)) keepBars();
    else hideControlsLater();
  });
  document.addEventListener("fullscreenchange", () => {
    if (document.fullscreenElement) hideControls();
    else {
      keepBars();
      showControls();
    }
  });
}

/** Cancels the hide that was to come. */
function keepBars(): void {
  clearTimeout(hiding);
}

function setPinned(bar: Bar, isPinned: boolean): void {
  barPins[bar.pin] = isPinned;
  tellSwitched();
}

function dismiss({ id }: Bar, isGone: boolean): void {
  document.getElementById(id)?.classList.toggle("dismissed", isGone);
}

function isInBar(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest("#controls, #top-bar") !== null;
}

onPlayState((playing) => {
  if (playing) hideControls();
});
onPageView(hideControls);
for (const bar of BARS) {
  onPreference(bar.preference, (isPinned) => {
    setPinned(bar, isPinned);
    if (isPinned) dismiss(bar, false);
    hideControls();
  });
}
publish({ hideControls, showControls, showTopBarOnly, showControlsOnly, hideControlsLater });
publishFields(barPins, "controlsPinned", "topbarPinned");
