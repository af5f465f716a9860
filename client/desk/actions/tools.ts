import { isCreating, toggleCreating } from "../../contributions/editMode.ts";
import { inkTool, toggleDrawMode } from "../../contributions/ink/tools.ts";
import { hasOscOutput, toggleMuted } from "../../control/oscOutput.ts";
import { toggleNotationCreateMode } from "../../cues/notation/create/notationCreate.ts";
import { isNotationCreateModeOn, isNotationEditModeOn } from "../../cues/notation/edit/editMode.ts";
import { toggleNotationEditMode } from "../../cues/notation/edit/notationEdit.ts";
import { togglePresetPanel } from "../../presets/panel/presetPanels.ts";
import { explainSilence, isAudioAnalysisRunning, toggleAudioAnalysis } from "../../sound/microphone.ts";
import { cueEditor } from "../../state/cueEditor.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import type { Action } from "./action.ts";

/** What performers and composers take into their hands. */
export const TOOLS = {
  draw: {
    key: "d",
    label: "Draw",
    isOn: () => inkTool() === "draw",
    run: toggleDrawMode,
  },
  annotations: {
    key: "a",
    label: "Annotations",
    isOn: () => isCreating("annotation"),
    run: () => toggleCreating("annotation"),
  },
  audioObjects: {
    key: "o",
    label: "Audio objects",
    isOn: () => isCreating("audio"),
    run: () => toggleCreating("audio"),
  },
  notationEdit: {
    key: "n",
    label: "Notation edit",
    locked: "off",
    isOn: isNotationEditModeOn,
    run: toggleNotationEditMode,
  },
  notationCreate: {
    label: "Notation create",
    isOn: isNotationCreateModeOn,
    run: toggleNotationCreateMode,
  },
  cueEditor: {
    key: "i",
    label: "DSL editor",
    locked: "off",
    isOn: () => cueEditor.tool === "cues",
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
    label: "Fader positions",
    run: () => togglePresetPanel("o2p"),
  },
  padPresets: {
    label: "Pad presets",
    run: () => togglePresetPanel("xy"),
  },
  connections: {
    label: "Connections",
    button: "connections-button",
    run: async () => (await import("../connections/connectionsView.ts")).toggleConnectionsView(),
  },
  muteOsc: {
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
    label: "Record audio into this project",
    button: "record-button",
    run: async () => (await import("../../library/recorder/recordSound.ts")).recordIntoProject(),
  },
  liveConsole: {
    key: "l",
    label: "Live console",
    button: "live-console-toggle",
    conducts: true,
    run: async () => (await import("../console/liveConsole.ts")).toggleLiveConsole(),
  },
} satisfies Readonly<Record<string, Action>>;
