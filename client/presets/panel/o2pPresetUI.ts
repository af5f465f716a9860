/*
 * Builds the panel for presets and sequences of faders, with a switch for whom new presets belong
 * to. Export and import are narrowed to items whose kind starts with "o2p", so pad items in a
 * mixed file are passed over. An import goes through readFile, then a question, then take(), which
 * adds what the composition lacks. The scope itself lives in shared state: the buttons ask for a
 * change, and showScope() marks the result.
 */
import { type PresetScope, scopeChanged, presets as scopes } from "../../state/presetScope.ts";
import { askFirst } from "../../ui/askFirst.ts";
import { messageLine } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { setPresetScope } from "../controlShared.ts";
import { type ControlItem, sameThing } from "../items/controlItem.ts";
import { describeExport, exportData, NO_ITEMS, offerDownload, readFile } from "../items/exchangeFiles.ts";
import { addItem, deleteItem } from "../items/itemEdits.ts";
import { openItems } from "../items/openItems.ts";
import { readItems } from "../items/readItems.ts";
import { uniqueId } from "../items/uniqueId.ts";
import { faderPresets } from "../o2pPresets.ts";
import type { PanelLook } from "./panelLook.ts";
import { makePresetPanel } from "./presetPanel.ts";
import { makeExchangeRow, makePresetsTab } from "./presetsTab.ts";
import { makeSequencesTab } from "./sequencesTab.ts";

const look: PanelLook = {
  presets: faderPresets,
  prefix: "o2p",
  title: "Fader positions",
  saved: "Saved!",
  slots: 6,
  signs: { loop: " [loop]", nested: "", timed: " [dur]", edit: "Edit", remove: "×" },
};

const { line, say } = messageLine("o2p-message");
const presetsTab = makePresetsTab(look);
const sequencesTab = makeSequencesTab(look, { say: (text) => say(text, "bad") });

/**
 * An item without a kind counts as not of faders, since the optional call gives undefined and not
 * true.
 */
const isOfFaders = ({ kind }: ControlItem) => kind?.startsWith("o2p") === true;

function save(): void {
  // The other fields of the export are carried over as they are; type and items are then replaced
  // by those for faders.
  const { items, ...rest } = exportData();
  const ofFaders = items.filter(isOfFaders);
  offerDownload(`o2p-presets-${Date.now()}.json`, { ...rest, type: "o2p", items: ofFaders });
  say(describeExport(ofFaders), "good");
  console.log("[o2pPresetUI] Presets exported");
}

function read(text: string): void {
  const file = readFile(text);
  if ("problem" in file) {
    // A file with no items gets its own wording, told apart by comparing with the NO_ITEMS
    // constant.
    const isList = file.problem === NO_ITEMS;
    say(`${isList ? "Invalid import file" : "Failed to import presets"}: ${file.problem}`, "bad");
    return;
  }
  askFirst("Merge with existing presets?", {
    "Replace all o2p data"() {
      // Deleting has to come before take(), which skips names that are still there: an old "storm"
      // would otherwise keep out the one from the file. The filter makes a list of its own, so
      // deleting does not disturb the loop.
      for (const { id } of openItems().items.filter(isOfFaders)) deleteItem(id);
      take(file.items);
    },
    Merge: () => take(file.items),
  });
}

/** What the composition has under the same name stays as it is. */
function take(list: readonly unknown[]): void {
  // Items are compared by what sameThing() gives for them and not by id, as the same preset can
  // have another id in a file.
  const known = new Set(openItems().items.map(sameThing));
  const news = readItems(list, uniqueId).filter((item) => isOfFaders(item) && !known.has(sameThing(item)));
  // The id and both times are taken off, and addItem() gets the rest.
  for (const { id: _, createdAt: __, updatedAt: ___, ...item } of news) addItem(item);
  console.log(`[o2pPresetUI] Imported ${news.length} items`);
}

const SCOPES = [
  ["composition", "Composition", "New presets belong to the piece, and only this screen shows what you move"],
  ["user", "Mine", "New presets are yours, and all screens show what you move"],
] as const satisfies [PresetScope, label: string, title: string][];

const scopeButtons = SCOPES.map(([scope, label, title]) => {
  const attributes = { type: "button", class: "controlxy-scope-btn", "data-scope": scope, title };
  const button = element("button", attributes, label);
  // The click leaves the look of the buttons alone; they follow when scopeChanged is told, so a
  // change made elsewhere shows here as well.
  button.addEventListener("click", () => setPresetScope(scope));
  return button;
});

function showScope(): void {
  for (const button of scopeButtons)
    button.classList.toggle("active", button.dataset.scope === scopes.presetScope);
}

/** Presets and sequences of faders on paths. While it is open, nothing else takes the pointer. */
export const panel = makePresetPanel(
  look,
  [
    {
      name: "presets",
      label: "Presets",
      content: [...presetsTab.content, makeExchangeRow(look, { save, read }), line],
      refresh: presetsTab.refresh,
    },
    { name: "sequences", label: "Sequences", ...sequencesTab },
  ],
  element("div", { class: "controlxy-scope-toggle" }, ...scopeButtons),
);

// Marks the scope in force at the start; later changes come through the event.
showScope();
scopeChanged.on(showScope);
// Runs on opening and on closing, and sets the class from isOpen() so that it can't drift from the
// panel's state.
panel.onToggled(() => document.body.classList.toggle("o2p-panel-open", panel.isOpen()));
