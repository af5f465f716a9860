/*
 * Binds modes, panels and sound switches to keys, buttons and menu entries. The state stays with
 * the imported modules; isOn and the tooltip functions read it afresh at each showing. Several
 * tools are loaded by import() inside run, so this table does not pull them in when the page
 * starts, and a load that fails rejects the promise of run. Where a row reports its result in a
 * notice, it switches first and asks for the state afterwards.
 */
import { askToResetRoom } from "../../animation/arming/resetRoom.ts";
import { resetAnimationsByHand } from "../../animation/resets.ts";
import { isCreating, toggleCreating } from "../../contributions/editMode.ts";
import { toggleDrawing } from "../../contributions/ink/ink.ts";
import { inkTool, toggleDrawMode } from "../../contributions/ink/tools.ts";
import { hasOscOutput, toggleMuted } from "../../control/oscOutput.ts";
import { toggleNotationCreateMode } from "../../cues/notation/create/notationCreate.ts";
import { isNotationCreateModeOn, isNotationEditModeOn } from "../../cues/notation/edit/editMode.ts";
import { toggleNotationEditMode } from "../../cues/notation/edit/notationEdit.ts";
import { togglePresetPanel } from "../../presets/panel/presetPanels.ts";
import { explainSilence, isAudioAnalysisRunning, toggleAudioAnalysis } from "../../sound/microphone.ts";
import { isMuted, showMute, toggleMute } from "../../sound/mute.ts";
import { panic } from "../../sound/panic.ts";
import { cueEditor } from "../../state/cueEditor.ts";
import { ESCAPE } from "../../ui/keyTable.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { togglePopup } from "../../ui/popups.ts";
import { isConsoleOpen } from "../console/consoleOpen.ts";
import type { Action } from "./action.ts";

/** What performers and composers take into their hands. */
export const TOOLS = {
  draw: {
    key: "d",
    label: "Draw",
    button: "draw-toggle",
    // Compares with one tool by name, so the button is dark while inkTool gives anything else.
    isOn: () => inkTool() === "draw",
    // The button is for fingers, which then move and change what is there already without another press.
    run: ({ by }) => (by === "button" ? toggleDrawing() : toggleDrawMode()),
  },
  annotations: {
    key: "a",
    label: "Annotations",
    button: "annotation-toggle",
    // Annotations and audio objects share one creating mode and differ in the kind they pass. Both
    // rows must use the same kind in isOn and run, or a button would light for the other's mode.
    isOn: () => isCreating("annotation"),
    run: () => toggleCreating("annotation"),
  },
  audioObjects: {
    key: "o",
    label: "Audio objects",
    button: "audio-object-toggle",
    tooltip: "Sounds",
    isOn: () => isCreating("audio"),
    run: () => toggleCreating("audio"),
  },
  notationEdit: {
    key: "n",
    label: "Notation edit",
    locked: "off",
    button: "notation-edit-toggle",
    isOn: isNotationEditModeOn,
    run: toggleNotationEditMode,
  },
  notationCreate: {
    label: "Notation create",
    button: "notation-create-toggle",
    isOn: isNotationCreateModeOn,
    run: toggleNotationCreateMode,
  },
  cueEditor: {
    key: "i",
    label: "Cue editor",
    locked: "off",
    // The tool is a single value, so this row and group select can never both be on.
    isOn: () => cueEditor.tool === "cues",
    // The first press loads the module; later ones get the same instance back, so what it
    // remembers between presses is kept.
    run: async () => (await import("../inspector/dslInspector.ts")).toggleDslInspector(),
  },
  groupSelect: {
    key: "g",
    label: "Group select",
    locked: "off",
    isOn: () => cueEditor.tool === "group",
    run: async () => (await import("../inspector/grouping/groupMode.ts")).toggleGroupMode(),
  },
  faderPresets: {
    key: "p",
    label: "Fader presets",
    locked: "off",
    run: async () => (await import("../inspector/faders/presetSidebar.ts")).toggleFaderSidebar(),
  },
  faderPositions: {
    key: "Alt+Shift+o",
    always: true,
    label: "Fader positions",
    // This row and the pad presets call one function; the argument alone chooses the panel, so it
    // has to match a name known there.
    run: () => togglePresetPanel("o2p"),
  },
  padPresets: {
    key: "Alt+Shift+p",
    always: true,
    label: "Pad presets",
    run: () => togglePresetPanel("xy"),
  },
  connections: {
    label: "Connections",
    button: "connections-button",
    tooltip: `Connections — the score's wiring (this screen stands still, ${ESCAPE.key} closes)`,
    run: async () => (await import("../connections/connectionsView.ts")).toggleConnectionsView(),
  },
  muteOsc: {
    label: "Mute outgoing OSC",
    anywhere: true,
    button: "osc-mute-btn",
    // Negated, because the row is named for muting: the button is lit while no OSC goes out.
    isOn: () => !hasOscOutput(),
    // The notice asks for the output after the switch, so it tells the new state. Asked before, it
    // would say the opposite.
    run() {
      toggleMuted();
      showNotice(hasOscOutput() ? "This device sends OSC again." : "This device sends no OSC any more.");
    },
  },
  microphone: {
    label: "Audio analysis (mic input)",
    anywhere: true,
    button: "audio-analysis-toggle",
    isOn: isAudioAnalysisRunning,
    async run() {
      try {
        // Awaited for two reasons: a refusal lands in the catch below, and the question after it
        // sees the state once the change has settled.
        await toggleAudioAnalysis();
      } catch (error) {
        // Returns, so that the notice on listening does not follow the explanation. As the error
        // ends here, run does not reject, and the cause is shown instead of the general words that
        // an action does not work.
        return showNotice(explainSilence(error));
      }
      // One text for each direction, chosen by what is running now and not by what the press
      // intended.
      showNotice(
        isAudioAnalysisRunning()
          ? "This device listens to its microphone. Cues can follow what it hears."
          : "This device no longer listens to its microphone.",
      );
    },
  },
  record: {
    label: "Record audio into this project",
    button: "record-button",
    run: async () => (await import("../../library/recorder/recordSound.ts")).recordIntoProject(),
  },
  liveConsole: {
    key: "l",
    label: "Live console",
    button: "live-console-toggle",
    tooltip: "Live Console",
    isOn: isConsoleOpen,
    conducts: true,
    run: async () => (await import("../console/liveConsole.ts")).toggleLiveConsole(),
  },
  midiInput: {
    label: "MIDI input",
    button: "midi-input-toggle",
    tooltip: "MIDI input — map a pedal or controller to actions",
    menu: false,
    // Names the popup by id; the row has no isOn, so its button does not show whether the popup is
    // open.
    run: () => togglePopup("midi-popup"),
  },
  resetAnimations: {
    label: "Reset all animations to their start positions",
    button: "anim-reset-all",
    tooltip:
      "Reset all animations to their start positions — for everybody; what performers have switched stays",
    sign: "#sign-rotate-ccw",
    menu: false,
    run: resetAnimationsByHand,
  },
  resetRoom: {
    label: "Reset All Animations",
    button: "reset-anims-button",
    tooltip: "Reset All Animations — for everybody, and with them what performers have switched; asks first",
    sign: "#sign-list-restart",
    // Adds and never removes, because the warning does not depend on any state. Repeating it at
    // each showing changes nothing.
    look: (button) => button.classList.add("icon-button--warning"),
    menu: false,
    run: askToResetRoom,
  },
  mute: {
    label: "Mute",
    button: "mute-button",
    // Tells what a press would do. With such a changing name, aria-pressed is left out although
    // the row has isOn.
    tooltip: () => (isMuted() ? "Unmute audio (local)" : "Mute audio (local)"),
    look: showMute,
    menu: false,
    isOn: isMuted,
    run: toggleMute,
  },
  stopSounds: {
    label: "Kill all audio (panic) — local",
    button: "stop-audio-button",
    menu: false,
    run: panic,
  },
} satisfies Readonly<Record<string, Action>>;
