import { areAnimationsFrozen, freezeAnimations } from "../animation/animationClock.ts";
import { isCreating, toggleCreating } from "../contributions/editMode.ts";
import { inkTool, toggleDrawMode } from "../contributions/ink/tools.ts";
import { dropMarkerByHand, toggleMarkersVisibility } from "../contributions/markers/markers.ts";
import { hasOscOutput, toggleMuted } from "../control/oscOutput.ts";
import { toggleNotationCreateMode } from "../cues/notation/create/notationCreate.ts";
import { isNotationCreateModeOn, isNotationEditModeOn } from "../cues/notation/edit/editMode.ts";
import { toggleNotationEditMode } from "../cues/notation/edit/notationEdit.ts";
import { togglePresetPanel } from "../presets/panel/presetPanels.ts";
import { isStartScreenShown, showSplashScreen, toggleSplashScreen } from "../projects/choose/startScreen.ts";
import { fitMyPart } from "../score/layerFilter.ts";
import { resetZoom, zoomIn, zoomOut } from "../score/scoreZoom.ts";
import { explainSilence, isAudioAnalysisRunning, toggleAudioAnalysis } from "../sound/microphone.ts";
import { cueEditor } from "../state/cueEditor.ts";
import { modes } from "../state/modes.ts";
import { isMusicOpen } from "../state/openMusic.ts";
import { pageView } from "../state/pageView.ts";
import { isGestureZonesShown, toggleGestureZones } from "../transport/gestures/gestureZonesOverlay.ts";
import { jumpToNextRehearsalMark, jumpToPreviousRehearsalMark } from "../transport/jumps/transportNav.ts";
import { returnToScrollingScore, turnPage } from "../transport/pages/returnToScore.ts";
import { togglePlay } from "../transport/playback.ts";
import { showNotice } from "../ui/noticeBar.ts";
import { togglePopup } from "../ui/popups.ts";
import { openClientEditModal } from "./clients/identityDialog.ts";
import { toggleFullscreen } from "./fullscreen.ts";
import { pressLockButton } from "./lock/lockButton.ts";
import { isScoreOverviewShown, toggleScoreOverview } from "./overview/scoreOverview.ts";
import { toggleRehearsalPopup } from "./rehearsal/rehearsalUI.ts";
import { returnDragged } from "./returnDragged.ts";

/** What performers can have the page do by a key, a button, the main menu or a pedal. */
export interface Action {
  readonly label: string;
  readonly group: ActionGroup;
  /** As the event of the key press names it: "M" is M with Shift. */
  readonly key?: string;
  /** The id of its button, which shows as soon as there is something to run. */
  readonly button?: string;
  /** False for what the bar or the main menu offers anyway; all else stands there by its group, for fingers. */
  readonly menu?: false;
  /** Held down, the key does it again and again. */
  readonly repeats?: true;
  /** Where the transport is locked, the key does nothing; that of a tool for authors is left to others. */
  readonly locked?: "rests" | "off";
  /** Has a use also before any music is open, as all of the group "View" has. */
  readonly anywhere?: true;
  isOn?(): boolean;
  run(how: { readonly shiftKey: boolean }): unknown;
}

export type ActionGroup = "Transport" | "Tools" | "Session" | "View";

/** The list of shortcuts and the main menu show them in this order. */
export const ACTIONS = {
  play: {
    key: " ",
    group: "Transport",
    label: "Play / pause",
    locked: "rests",
    menu: false,
    run: togglePlay,
  },
  // Pedals that turn pages come as keyboards with these two keys.
  next: {
    key: "PageDown",
    group: "Transport",
    locked: "rests",
    menu: false,
    label: "Next mark / turn page (pedal; Shift: just me)",
    run: ({ shiftKey }) => (isPageView() ? turnPage({ local: shiftKey }) : jumpToNextRehearsalMark()),
  },
  fitPart: {
    key: "P",
    group: "Transport",
    label: "Fit my part on screen",
    run: fitMyPart,
  },
  overview: {
    key: "w",
    group: "Transport",
    label: "Show / hide the score overview",
    button: "score-overview-button",
    isOn: isScoreOverviewShown,
    run() {
      toggleScoreOverview();
      if (isPageView() && isScoreOverviewShown())
        showNotice("The overview shows as soon as you are back in the score.");
    },
  },
  gestureZones: {
    key: "z",
    group: "Transport",
    label: "Show / hide the gesture zones",
    isOn: isGestureZonesShown,
    run: toggleGestureZones,
  },
  previous: {
    key: "PageUp",
    group: "Transport",
    locked: "rests",
    menu: false,
    label: "Previous mark / back to score (pedal; Shift: just me)",
    run: ({ shiftKey }) =>
      isPageView() ? returnToScrollingScore({ local: shiftKey }) : jumpToPreviousRehearsalMark(),
  },
  draw: {
    key: "d",
    group: "Tools",
    label: "Draw",
    isOn: () => inkTool() === "draw",
    run: toggleDrawMode,
  },
  annotations: {
    key: "a",
    group: "Tools",
    label: "Annotations",
    isOn: () => isCreating("annotation"),
    run: () => toggleCreating("annotation"),
  },
  audioObjects: {
    key: "o",
    group: "Tools",
    label: "Audio objects",
    isOn: () => isCreating("audio"),
    run: () => toggleCreating("audio"),
  },
  notationEdit: {
    key: "n",
    group: "Tools",
    label: "Notation edit",
    locked: "off",
    isOn: isNotationEditModeOn,
    run: toggleNotationEditMode,
  },
  notationCreate: {
    group: "Tools",
    label: "Notation create",
    isOn: isNotationCreateModeOn,
    run: toggleNotationCreateMode,
  },
  cueEditor: {
    key: "i",
    group: "Tools",
    label: "DSL editor",
    locked: "off",
    isOn: () => cueEditor.tool === "cues",
    run: async () => (await import("./inspector/dslInspector.ts")).toggleDslInspector(),
  },
  groupSelect: {
    key: "g",
    group: "Tools",
    label: "Group select",
    locked: "off",
    isOn: () => cueEditor.tool === "group",
    run: async () => (await import("./inspector/grouping/groupMode.ts")).toggleGroupMode(),
  },
  faderPresets: {
    key: "p",
    group: "Tools",
    label: "Fader presets",
    locked: "off",
    run: async () => (await import("./inspector/faders/presetSidebar.ts")).togglePresetPanel(),
  },
  faderPositions: {
    group: "Tools",
    label: "Fader positions",
    run: () => togglePresetPanel("o2p"),
  },
  padPresets: {
    group: "Tools",
    label: "Pad presets",
    run: () => togglePresetPanel("xy"),
  },
  connections: {
    group: "Tools",
    label: "Connections",
    button: "connections-button",
    run: async () => (await import("./connections/connectionsView.ts")).toggleConnectionsView(),
  },
  muteOsc: {
    group: "Tools",
    label: "Mute outgoing OSC",
    anywhere: true,
    button: "osc-mute-btn",
    isOn: () => !hasOscOutput(),
    run() {
      toggleMuted();
      showNotice(hasOscOutput() ? "This device sends OSC again." : "This device sends no OSC any more.");
    },
  },
  microphone: {
    group: "Tools",
    label: "Audio analysis (mic input)",
    anywhere: true,
    button: "audio-analysis-toggle",
    isOn: isAudioAnalysisRunning,
    async run() {
      try {
        await toggleAudioAnalysis();
      } catch (error) {
        return showNotice(explainSilence(error));
      }
      showNotice(
        isAudioAnalysisRunning()
          ? "This device listens to its microphone. Cues can follow what it hears."
          : "This device no longer listens to its microphone.",
      );
    },
  },
  record: {
    group: "Tools",
    label: "Record audio into this project",
    button: "record-button",
    run: async () => (await import("../library/recorder/recordSound.ts")).recordIntoProject(),
  },
  identity: {
    group: "Session",
    label: "My name and color",
    anywhere: true,
    run: openClientEditModal,
  },
  liveConsole: {
    key: "l",
    group: "Tools",
    label: "Live console",
    button: "live-console-toggle",
    run: async () => (await import("./console/liveConsole.ts")).toggleLiveConsole(),
  },
  dropMarker: {
    key: "m",
    group: "Session",
    label: "Drop marker at playhead",
    run: dropMarkerByHand,
  },
  markers: {
    key: "M",
    group: "Session",
    label: "Toggle marker visibility",
    run: () => toggleMarkersVisibility(),
  },
  returnDragged: { group: "Session", label: "Put dragged shapes back", run: returnDragged },
  rehearsalMarks: {
    key: "r",
    group: "Session",
    label: "Rehearsal marks",
    button: "rehearsal-marks-button",
    run: toggleRehearsalPopup,
  },
  lock: {
    group: "Session",
    label: "Lock screen or transport",
    button: "screen-lock-button",
    menu: false,
    run: pressLockButton,
  },
  fullscreen: { key: "f", group: "View", label: "Fullscreen", run: toggleFullscreen },
  freeze: {
    key: "F",
    group: "View",
    label: "Freeze animations",
    isOn: areAnimationsFrozen,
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
    group: "View",
    label: "Splash screen",
    menu: false,
    // Else there is nothing behind it, also when a project could not be opened.
    run: () => (isMusicOpen() ? toggleSplashScreen() : showSplashScreen()),
  },
  zoomIn: {
    key: "]",
    group: "View",
    label: "Zoom in (local view only)",
    repeats: true,
    run: zoomIn,
  },
  zoomOut: {
    key: "[",
    group: "View",
    label: "Zoom out (local view only)",
    repeats: true,
    run: zoomOut,
  },
  fitZoom: { key: "\\", group: "View", label: "Zoom: back to fit", run: resetZoom },
  shortcuts: {
    key: "h",
    group: "View",
    label: "This shortcut list",
    menu: false,
    run: () => togglePopup("keybindings-popup"),
  },
} satisfies Readonly<Record<string, Action>>;

/** A locked device keeps authors' tools from sleeves. What goes with music has no use while none is in sight. */
export function isOff({ locked, group, anywhere }: Action): boolean {
  if (locked === "off" && modes.transportControlsDisabled) return true;
  return group !== "View" && !anywhere && (!isMusicOpen() || isStartScreenShown());
}

/** Does it, whoever asks. What fails is told, and the rest of the page goes on. */
export async function perform(action: Action, how = { shiftKey: false }): Promise<void> {
  try {
    await action.run(how);
  } catch (error) {
    console.warn(`[shortcuts] "${action.key ?? ""}" (${action.label}) threw`, error);
    // Some tools come from the server with their first use.
    showNotice(`“${action.label}” does not work at the moment. Try again soon.`);
  }
}

function isPageView(): boolean {
  return pageView.pageState.mode === "page";
}
