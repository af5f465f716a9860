import { publish } from "../core/pageGlobals.ts";
import { controlShared } from "./controlShared.ts";
import { makePresets } from "./engine/makePresets.ts";
import { faderTarget } from "./faderTarget.ts";
import { getOrCreateByKind } from "./items/itemEdits.ts";
import { loadItems } from "./items/savedItems.ts";
import { faderGroups } from "./pathFaders.ts";

/** What performers keep of faders on paths, and recall on all screens. */
export const faderPresets = makePresets(faderTarget);

/** Every group can be taken to either end of its paths. These are kept once somebody changes them. */
export function createUtilityPresets(groupId: string): void {
  const ids = Object.keys(faderGroups[groupId]?.faders ?? {});
  for (const [end, t] of [
    ["off", 0],
    ["on", 1],
  ] as const) {
    const places = Object.fromEntries(ids.map((id) => [id, { t }]));
    getOrCreateByKind("o2pPreset", `${groupId}_${end}`, { [groupId]: places });
  }
}

publish({ o2pPresets: { ...faderPresets, init: loadItems, createUtilityPresets, _shared: controlShared } });
