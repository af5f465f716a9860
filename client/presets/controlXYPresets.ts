/*
 * Builds the preset engine for control pads, with scenes and pattern generators on top of it, and
 * offers them all to scripts as `controlXYPresets`. The engine is also handed to `setPadPresets`,
 * through which other modules reach it. Kept items are loaded whenever a project opens.
 */
import { publish } from "../core/pageGlobals.ts";
import { setPadPresets } from "../state/padPresets.ts";
import { onProject } from "../state/projectLife.ts";
import { controlShared } from "./controlShared.ts";
import { makePresets } from "./engine/makePresets.ts";
import { type GeneratorOptions, makeGenerator, saveFromData } from "./generatePresets.ts";
import { forceSave, loadItems } from "./items/savedItems.ts";
import { padTarget } from "./padTarget.ts";
import { makeScenes } from "./scenes.ts";

/** What performers keep of control pads, and recall on all screens. */
export const padPresets = makePresets(padTarget);

export const scenes = makeScenes(padPresets);

export const generate = makeGenerator(padPresets);

/**
 * Text that isn't JSON and an import that throws end alike: a warning and `false`, with nothing
 * thrown at the calling script.
 */
function importPresets(text: string, options?: { merge?: boolean }): boolean {
  try {
    return controlShared.importData(JSON.parse(text), options);
  } catch (error) {
    console.warn("[controlXY] Import failed:", error);
    return false;
  }
}

setPadPresets(padPresets);
// Before there is a drawing: launchers come with it and read what they hold.
onProject("opening", () => loadItems());

// Both spreads land in one object. A scene method named like a preset method would replace it, and
// the fields below would replace either.
publish({
  _xyActiveTweens: padPresets.runningTweens,
  controlXYPresets: {
    ...padPresets,
    ...scenes,
    saveFromData,
    generateLissajous: (name: string, options?: GeneratorOptions) => generate("Lissajous", name, options),
    generateCircle: (name: string, options?: GeneratorOptions) => generate("Circle", name, options),
    generateSpiral: (name: string, options?: GeneratorOptions) => generate("Spiral", name, options),
    generateRandomWalk: (name: string, options?: GeneratorOptions) => generate("RandomWalk", name, options),
    generateGrid: (name: string, options?: GeneratorOptions) => generate("Grid", name, options),
    init: loadItems,
    forceSave,
    export: () => JSON.stringify(controlShared.exportData(), null, 2),
    import: importPresets,
    _shared: controlShared,
    _activeTweens: padPresets.runningTweens,
  },
});
