/*
 * Builds the presets part of a panel: a row to save under a name, the seconds and ease for
 * recalls, and a list whose entries recall, delete or assign a preset to a launcher slot. The list
 * stays empty until `refresh` is called, which reads the launchers once and hands that reading to
 * the entries it makes. `assign` reads them anew, since an entry can be older than the latest
 * change. Presets of a pattern go into folds that get their entries when opened. A second builder
 * makes the export and import row and leaves the data itself to its caller.
 */
import { announce } from "../../core/windowEvents.ts";
import { presets as scopes } from "../../state/presetScope.ts";
import { askFirst } from "../../ui/askFirst.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { secondsOf } from "../engine/sequenceRules.ts";
import { getByKind, listByKind, saveByKind } from "../items/itemEdits.ts";
import { easeSelect, fillList, labelled, nameRow, option, secondsField, smallButton } from "./controls.ts";
import { deleteSequence, foldPatterns } from "./madePatterns.ts";
import { idIn, type PanelLook } from "./panelLook.ts";
import {
  assignPreset,
  findPresetSlot,
  readLaunchers,
  readSlotKey,
  slotKey,
  slotPlaces,
} from "./slotRules.ts";

/** Keeps where everything is now, takes it there again, and puts presets under the buttons of launchers. */
export function makePresetsTab(look: PanelLook) {
  const { presets, signs, prefix } = look;
  const { kinds } = presets;
  const { field, row } = nameRow(
    {
      nameId: idIn(look, "save-name"),
      buttonId: idIn(look, "save-btn"),
      hint: "Preset name",
      action: "Save",
    },
    (name) => {
      if (presets.save(name)) field.value = "";
    },
  );
  const dur = secondsField(idIn(look, "recall-dur"), "1");
  const ease = easeSelect("Ease", undefined, idIn(look, "recall-ease"));
  const list = element("div", { id: idIn(look, "preset-list"), class: "preset-list" });
  const launchers = () =>
    readLaunchers(
      listByKind(kinds.launcher).map((uid) => [uid, getByKind(kinds.launcher, uid)?.data]),
      look.slots,
    );

  /** Shared by all that is recalled here. */
  const motion = () => ({ dur: secondsOf(dur.value) ?? 0, ease: ease.value });

  // An empty key reads as no slot, which takes the preset out of its first slot and puts it
  // nowhere. A move from one launcher to another saves and announces both, once each, because the
  // changes are gathered by uid.
  function assign(name: string, key: string): void {
    for (const [uid, launcher] of assignPreset(launchers(), name, readSlotKey(key))) {
      saveByKind(kinds.launcher, uid, launcher);
      announce(`${presets.events}:launcherRefresh`, { uid });
    }
  }

  function makeEntry(name: string, all: ReturnType<typeof launchers>): HTMLElement {
    const place = findPresetSlot(all, name);
    // Shown numbers count from 1, keys from 0: the third slot in the first bank of launcher "left"
    // reads "left B1-3" and has the key "left:0:2".
    const places = slotPlaces(all).map((one) =>
      option(slotKey(one), `${one.uid} B${one.bank + 1}-${one.slot + 1}`),
    );
    const slot = element(
      "select",
      { class: "controlxy-preset-slot-select", title: "Assign to launcher slot" },
      option("", "No slot"),
      ...places,
    );
    slot.value = place ? slotKey(place) : "";
    slot.addEventListener("change", () => assign(name, slot.value));
    const badge = place ? `B${place.bank + 1}-${place.slot + 1}` : "—";
    const isOwn = prefix === "o2p" && getByKind(kinds.preset, name)?._isUserLocal;
    return element(
      "div",
      { class: `controlxy-preset-item ${isOwn ? "user-local" : ""}`.trim(), "data-preset": name },
      element("span", { class: "controlxy-preset-name", title: name }, name),
      element("span", { class: `controlxy-preset-slot-badge ${place ? "" : "unassigned"}`.trim() }, badge),
      slot,
      element(
        "span",
        { class: "controlxy-preset-actions" },
        smallButton("▶", "Recall preset", () => presets.recall(name, motion()), "controlxy-recall-btn"),
        smallButton(signs.remove, "Delete preset", () => remove(name), "controlxy-delete-btn"),
      ),
    );
  }

  function remove(name: string): void {
    askFirst(`Delete preset "${name}"?`, {
      Cancel() {},
      Delete() {
        // Frees the preset's first slot before the preset goes, so that this slot does not go on
        // naming something deleted.
        assign(name, "");
        presets.delete(name);
      },
    });
  }

  /** Patterns that somebody has unfolded. */
  const unfolded = new Set<string>();

  // Builds a pattern's fold with its summary alone unless it was open before. The entries wait
  // until somebody unfolds it, which spares the rows and selects of a long pattern.
  function makeFold(pattern: string, steps: readonly string[], all: ReturnType<typeof launchers>) {
    const fold = element(
      "details",
      { class: "preset-fold", "data-pattern": pattern },
      element(
        "summary",
        { class: "controlxy-preset-item" },
        element("strong", { class: "controlxy-preset-name", title: pattern }, pattern),
        element("small", {}, `${steps.length} presets`),
        smallButton(signs.remove, "Delete pattern", () => removePattern(pattern), "controlxy-delete-btn"),
      ),
    );
    const fill = () => fold.append(...steps.map((name) => makeEntry(name, all)));
    // A refresh builds new folds, so the set, which outlives them, says which were open.
    fold.open = unfolded.has(pattern);
    if (fold.open) fill();
    fold.addEventListener("toggle", () => {
      // Setting `open` above also fires this event, a little later. The set already agrees with
      // the fold then, so there is nothing to do.
      if (fold.open === unfolded.has(pattern)) return;
      if (fold.open) unfolded.add(pattern);
      else unfolded.delete(pattern);
      // One child means that only the summary is there. Folding and unfolding again finds the
      // entries and does not add them twice.
      if (fold.open && fold.childElementCount === 1) fill();
    });
    return fold;
  }

  function removePattern(pattern: string): void {
    askFirst(`Delete pattern "${pattern}"?`, {
      Cancel() {},
      Delete: () => deleteSequence(presets, pattern),
    });
  }

  return {
    motion,
    content: [
      row,
      element("div", { class: "preset-row" }, labelled("Seconds", dur), labelled("Ease", ease)),
      list,
    ],
    refresh(): void {
      const all = launchers();
      const whose = prefix === "o2p" && scopes.presetScope === "user" ? "user presets" : "presets";
      const { others, patterns } = foldPatterns(presets);
      fillList(list, others, patterns.length > 0 ? "" : `No ${whose} saved`, (name) => makeEntry(name, all));
      list.append(...patterns.map(([pattern, steps]) => makeFold(pattern, steps, all)));
    },
  };
}

/** Takes what is kept to another device, and brings it back. */
export function makeExchangeRow(
  look: PanelLook,
  { save, read }: { save: () => void; read: (text: string) => void },
): HTMLElement {
  const file = element("input", {
    id: idIn(look, "import-file"),
    type: "file",
    accept: ".json,application/json",
    hidden: true,
  });
  file.addEventListener("change", async () => {
    const chosen = file.files?.[0];
    // Otherwise the browser would not tell when somebody chooses the same file again.
    const text = await chosen?.text();
    file.value = "";
    // Undefined means that no file was chosen. An empty file gives an empty text, which is still
    // passed on.
    if (text !== undefined) read(text);
  });
  return element(
    "div",
    { class: "preset-row" },
    button("Export", save, { id: idIn(look, "export-btn") }),
    button("Import", () => file.click(), { id: idIn(look, "import-btn") }),
    file,
  );
}
