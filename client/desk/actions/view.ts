/*
 * Binds what concerns this screen's display to keys, buttons and menu entries: full screen, zoom,
 * frozen animations, popups, bars and playhead. Rows with isOn get their lit state from the owning
 * modules at each showing. isPossible is different: wiring asks it once, and a button refused
 * there stays without a listener for as long as the page is not wired again.
 */
import { areAnimationsFrozen, freezeAnimations } from "../../animation/animationClock.ts";
import { showSplashScreen, toggleSplashScreen } from "../../projects/choose/startScreen.ts";
import { resetZoom, zoomIn, zoomOut } from "../../score/scoreZoom.ts";
import { isMusicOpen } from "../../state/openMusic.ts";
import {
  cyclePlayheadVisibility,
  showPlayheadVisibility,
  tellPlayheadVisibility,
} from "../../transport/bars/playheadVisibility.ts";
import { barPins, toggleControlsPin, toggleTopBarPin } from "../../transport/bars/transportUI.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { togglePopup } from "../../ui/popups.ts";
import { toggleDarkMode } from "../darkMode.ts";
import { isWritingShown, toggleWriting } from "../drawnNotes.ts";
import { toggleFullscreen } from "../fullscreen.ts";
import type { Action } from "./action.ts";

/** What this screen shows, and how large. */
export const VIEW = {
  fullscreen: {
    key: "f",
    label: "Fullscreen",
    anywhere: true,
    button: "fullscreen-button",
    tooltip: "Full screen",
    conducts: true,
    // Phones without full screen never see the button.
    isPossible: () => document.fullscreenEnabled,
    run: toggleFullscreen,
  },
  freeze: {
    key: "F",
    label: "Freeze animations",
    anywhere: true,
    isOn: areAnimationsFrozen,
    // Reads the state twice on purpose: first to reverse it, then to choose the words for what now
    // holds. From moving animations, the first answer is false, freezeAnimations gets true, and
    // the notice says that they stand still.
    run() {
      freezeAnimations(!areAnimationsFrozen());
      // Nothing else on a still score would say why.
      showNotice(
        areAnimationsFrozen()
          ? "Animations stand still on this screen. The same key or menu entry lets them go on."
          : "Animations go on.",
      );
    },
  },
  startScreen: {
    key: "t",
    label: "Splash screen",
    anywhere: true,
    menu: false,
    // Else there is nothing behind it, also when a project could not be opened.
    run: () => (isMusicOpen() ? toggleSplashScreen() : showSplashScreen()),
  },
  zoomIn: {
    key: "]",
    label: "Zoom in (local view only)",
    anywhere: true,
    repeats: true,
    run: zoomIn,
  },
  zoomOut: {
    key: "[",
    label: "Zoom out (local view only)",
    anywhere: true,
    repeats: true,
    run: zoomOut,
  },
  fitZoom: { key: "\\", label: "Zoom: back to fit", anywhere: true, run: resetZoom },
  shortcuts: {
    key: "h",
    label: "This shortcut list",
    anywhere: true,
    menu: false,
    // The id has to be that of the popup in the page; the same press opens and closes it.
    run: () => togglePopup("keybindings-popup"),
  },
  invert: {
    label: "Invert display colors",
    anywhere: true,
    button: "invert-button",
    conducts: true,
    menu: false,
    run: toggleDarkMode,
  },
  playhead: {
    label: "Playhead and playzone",
    anywhere: true,
    button: "playhead-toggle-button",
    tooltip: tellPlayheadVisibility,
    look: showPlayheadVisibility,
    menu: false,
    run: cyclePlayheadVisibility,
  },
  scoreNotes: {
    label: "Show or hide notes, ink and sounds",
    anywhere: true,
    button: "toggle-notes-button",
    menu: false,
    isOn: isWritingShown,
    run: toggleWriting,
  },
  pinTopBar: {
    label: "Pin top bar",
    anywhere: true,
    button: "pin-topbar",
    menu: false,
    // Wrapped in a function because the pin is a plain property: written as a bare value, it would
    // be read once when the table is built, and the button would never follow later changes.
    isOn: () => barPins.topbarPinned,
    run: toggleTopBarPin,
  },
  pinControls: {
    label: "Pin controls",
    anywhere: true,
    button: "pin-controls",
    menu: false,
    // A flag of its own, so either bar can be pinned without the other.
    isOn: () => barPins.controlsPinned,
    run: toggleControlsPin,
  },
} satisfies Readonly<Record<string, Action>>;
