/*
 * Puts kept items, launchers, the project's name and the preset scope behind one object for
 * scripts. The per-kind methods fill in a kind and pass on to the item edits, so what is kept
 * stays in the open items and `state` is built from them anew at each read. A configuration is a
 * kept item too: saving copies launchers and visibility into it, recalling hands both back. Scope
 * changes go through one setter, which also stores the scope and tells listeners.
 */
import { publishState } from "../core/pageGlobals.ts";
import { storage } from "../core/storage.ts";
import { type PresetScope, presets, scopeChanged } from "../state/presetScope.ts";
import { shownElements } from "../state/shownElements.ts";
import { clamp01, fieldsOf } from "./engine/places.ts";
import { pluralizeKind } from "./items/controlItem.ts";
import { exportData, importData, offerDownload } from "./items/exchangeFiles.ts";
import * as edits from "./items/itemEdits.ts";
import { copyLaunchers, recallLaunchers } from "./items/launchers.ts";
import { itemIndex, onItems, openItems } from "./items/openItems.ts";
import { forceSave, loadItems, projectName, save } from "./items/savedItems.ts";
import { uniqueId } from "./items/uniqueId.ts";

/**
 * Typed as unknown so that `includes` takes whatever a script passes, while `satisfies` still has
 * each entry checked as a scope.
 */
const SCOPES: readonly unknown[] = ["composition", "user"] satisfies PresetScope[];
/** Seconds in which elements appear and go when a configuration is recalled. */
const FADE = 0.3;

/** Whether what is kept from now on belongs to the composition or to this performer. */
export function setPresetScope(scope: PresetScope): void {
  // Scripts are not held to the type when they run. A wrong value leaves scope, storage and
  // listeners as they were.
  if (!SCOPES.includes(scope)) {
    console.warn(`[controlShared] Invalid preset scope: ${scope}`);
    return;
  }
  // Set before anybody is told, so that a listener reading `presets.presetScope` finds the new
  // value.
  presets.presetScope = scope;
  storage.set("velmora.presetScope", scope);
  console.log(`[controlShared] Preset scope set to: ${scope}`);
  scopeChanged.tell({ scope });
}

/** What is kept, as scripts read it: a field for each kind. */
function currentState() {
  const { project, items, userItems } = openItems();
  // The four named kinds come first so that their fields are there even with nothing kept. A kind
  // that the index names again gives the same field with the same content.
  const kinds = ["preset", "sequence", "launcher", "configuration", ...itemIndex().keys()];
  const buckets = kinds.map((kind) => [
    pluralizeKind(kind),
    Object.fromEntries(itemIndex().get(kind) ?? new Map()),
  ]);
  // The buckets are spread first: should a kind's plural be called `items` or `project`, the fixed
  // field below wins.
  return {
    ...Object.fromEntries(buckets),
    initialized: project !== "",
    project,
    items,
    userItems,
    presetScope: presets.presetScope,
  };
}

/** What launchers hold, and which elements are shown. */
function saveConfiguration(name: string) {
  // Where no shown elements are registered, the configuration is kept with an empty visibility,
  // and recalling it changes launchers only.
  const visibility = shownElements()?.snapshot() ?? {};
  return edits.saveByKind("configuration", name, { launchers: copyLaunchers(), visibility });
}

function recallConfiguration(name: string): boolean {
  const data = edits.getByKind("configuration", name)?.data;
  if (!data) {
    console.warn(`[controlShared] Configuration "${name}" not found`);
    return false;
  }
  const { launchers, visibility } = fieldsOf(data);
  const shown = Object.entries(fieldsOf(visibility)).map(([uid, state]) => [uid, fieldsOf(state)]);
  shownElements()?.apply(Object.fromEntries(shown), FADE);
  recallLaunchers(launchers);
  return true;
}

/**
 * What a launcher begins with. Defaults from the caller are laid over it field by field, so a
 * `banks` given there replaces the empty list whole.
 */
const emptyLauncher = { currentBank: 0, mode: "preset", tween: true, visible: true, banks: [] };

/**
 * Ends the render callback set last. It does nothing at first, so that it can be called without a
 * check.
 */
let endRendering = () => {};

/** Everything about kept items, for scripts of a score. */
export const controlShared = {
  get state() {
    return currentState();
  },
  uniqueId,
  clamp01,
  getProjectName: projectName,
  init: loadItems,
  save,
  forceSave,
  getPresetScope: () => presets.presetScope,
  setPresetScope,
  setRenderCallback(render: unknown): void {
    // The former callback goes before the new one is set, so one at most is listening. Anything
    // but a function just removes it.
    endRendering();
    endRendering = typeof render === "function" ? onItems(() => render()) : () => {};
  },

  addItem: edits.addItem,
  updateItem: edits.updateItem,
  deleteItem: edits.deleteItem,
  findById: (id: string) => openItems().items.find((item) => item.id === id) ?? null,
  findByKind: (kind: string) => openItems().items.filter((item) => item.kind === kind),

  getByKind: edits.getByKind,
  listByKind: edits.listByKind,
  saveByKind: edits.saveByKind,
  deleteByKind: edits.deleteByKind,
  saveLauncherByKind: edits.saveByKind,
  getOrCreateLauncherByKind: (kind: string, uid: string, defaults: unknown) =>
    edits.getOrCreateByKind(kind, uid, defaults).data,

  getPreset: (name: string) => edits.getByKind("preset", name),
  listPresets: () => edits.listByKind("preset"),
  savePreset: (name: string, data: unknown) => edits.saveByKind("preset", name, data),
  deletePreset: (name: string) => edits.deleteByKind("preset", name),

  getSequence: (name: string) => edits.getByKind("sequence", name),
  listSequences: () => edits.listByKind("sequence"),
  saveSequence: (name: string, steps: unknown, { loop = false }: { loop?: unknown } = {}) =>
    edits.saveByKind("sequence", name, { steps, loop }),
  deleteSequence: (name: string) => edits.deleteByKind("sequence", name),

  getLauncher: (uid: string) => edits.getByKind("launcher", uid),
  listLaunchers: () => edits.listByKind("launcher"),
  saveLauncher: (uid: string, data: unknown) => edits.saveByKind("launcher", uid, data),
  getOrCreateLauncher: (uid: string, defaults: object = {}) =>
    edits.getOrCreateByKind("launcher", uid, { ...emptyLauncher, ...defaults }).data,

  getConfiguration: (name: string) => edits.getByKind("configuration", name),
  listConfigurations: () => edits.listByKind("configuration"),
  saveConfiguration,
  recallConfiguration,
  deleteConfiguration: (name: string) => edits.deleteByKind("configuration", name),

  exportData,
  // The default name is made at each call, from the project open then and the time in
  // milliseconds.
  exportToFile: (fileName = `controlxy-${openItems().project}-${Date.now()}.json`) =>
    offerDownload(fileName, exportData()),
  importData,
};

publishState({ controlXYState: { get: currentState } });
