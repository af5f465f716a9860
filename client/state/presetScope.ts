import { publishFields } from "../core/pageGlobals.ts";
import { storage } from "../core/storage.ts";
import { makePageEvent } from "../core/windowEvents.ts";

/** Whether what is set here belongs to the composition, and so to everybody, or to this performer alone. */
export type PresetScope = "user" | "composition";

export const presets: { presetScope: PresetScope } = {
  presetScope: storage.get("velmora.presetScope") === "composition" ? "composition" : "user",
};

export const scopeChanged = makePageEvent<{ readonly scope: PresetScope }>("controlxy:scopeChanged");

publishFields(presets, "presetScope");
