/*
 * Builds the panel for presets, sequences, scenes and patterns of control pads, and handles its
 * export and import. The tabs share one look, and some share each other: scenes are given the
 * presets tab, and patterns take their manner of playing from the sequences tab. An imported text
 * is read first and the question asked after, so both answers work on items that have been parsed.
 */
import { askFirst } from "../../ui/askFirst.ts";
import { messageLine } from "../../ui/dialogCard.ts";
import { padPresets } from "../controlXYPresets.ts";
import { describeExport, exportData, offerDownload, readFile } from "../items/exchangeFiles.ts";
import { importItems } from "../items/itemEdits.ts";
import { sceneRecalled } from "../scenes.ts";
import type { PanelLook } from "./panelLook.ts";
import { makePatternsTab } from "./patternsTab.ts";
import { makePresetPanel } from "./presetPanel.ts";
import { makeExchangeRow, makePresetsTab } from "./presetsTab.ts";
import { makeScenesTab } from "./scenesTab.ts";
import { makeSequencesTab } from "./sequencesTab.ts";

const look: PanelLook = {
  presets: padPresets,
  prefix: "controlxy",
  title: "Pad presets",
  saved: "▪ Saved!",
  slots: 8,
  signs: { loop: " ↻", nested: " ⟐", timed: " ⏱", edit: "✏️", remove: "✕" },
};

/**
 * One message line serves export, import and the complaints of the sequences tab, though it stands
 * in the presets tab.
 */
const { line, say } = messageLine("controlxy-message");
const presetsTab = makePresetsTab(look);
const sequencesTab = makeSequencesTab(look, { say: (text) => say(text, "bad") });

function read(text: string): void {
  const file = readFile(text);
  // A text that can't be read ends here with its reason, before anything kept is touched.
  if ("problem" in file) {
    say(`Failed to import presets: ${file.problem}`, "bad");
    return;
  }
  // Nothing is imported until a button is pressed; the two differ in the merge option alone.
  askFirst("Merge with existing presets?", {
    "Replace all": () => importItems(file.items),
    Merge: () => importItems(file.items, { merge: true }),
  });
}

const exchange = makeExchangeRow(look, {
  save() {
    // Taken once, so the message describes the same items that went into the download.
    const data = exportData();
    offerDownload(`controlxy-presets-${Date.now()}.json`, data);
    say(describeExport(data.items), "good");
    console.log("[controlXY] Presets exported");
  },
  read,
});

/** Presets, sequences and scenes of control pads. */
export const panel = makePresetPanel(look, [
  {
    name: "presets",
    label: "Presets",
    content: [...presetsTab.content, exchange, line],
    refresh: presetsTab.refresh,
  },
  { name: "sequences", label: "Sequences", ...sequencesTab },
  { name: "scenes", label: "Scenes", ...makeScenesTab(presetsTab) },
  { name: "generators", label: "Patterns", ...makePatternsTab(sequencesTab) },
]);

// Other code may recall a scene too, so the notice hangs on the event and not on a button here.
sceneRecalled.on(({ name }) => panel.notice(`Scene "${name}" recalled`));
