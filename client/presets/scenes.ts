/*
 * Keeps named scenes, each holding the places of the handles and a copy of the launchers, and
 * brings them back. Saving, recalling and deleting return true when they worked. Without a name to
 * save under, or without a scene of that name, they warn in the console, return false and announce
 * nothing.
 */
import { announce, makePageEvent } from "../core/windowEvents.ts";
import type { Presets } from "./engine/makePresets.ts";
import { fieldsOf } from "./engine/places.ts";
import type { RecallOptions } from "./engine/recallOptions.ts";
import { secondsOf } from "./engine/sequenceRules.ts";
import { deleteByKind, getByKind, listByKind, saveByKind } from "./items/itemEdits.ts";
import { copyLaunchers, recallLaunchers } from "./items/launchers.ts";

const KIND = "scene";

export const sceneRecalled = makePageEvent<{ readonly name: string }>("controlxy:sceneRecalled");

/** Where all pads are, and what their launchers hold. */
export function makeScenes(presets: Presets) {
  // Returns false so that a method can warn and fail in one statement.
  const complain = (problem: string) => {
    console.warn(`[controlXY] ${problem}`);
    return false;
  };

  return {
    saveScene(name: string): boolean {
      if (!name) return complain("saveScene: name required");
      const scene = { handlePositions: presets.capture(), launchers: copyLaunchers(), savedAt: Date.now() };
      saveByKind(KIND, name, scene);
      console.log(`[controlXY] Saved scene "${name}"`);
      announce("controlxy:sceneSaved", { name });
      return true;
    },

    recallScene(name: string, { dur = 0, ease }: Pick<RecallOptions, "dur" | "ease"> = {}): boolean {
      const data = getByKind(KIND, name)?.data;
      if (!data) return complain(`Scene "${name}" not found`);
      const { handlePositions, launchers } = fieldsOf(data);
      // Launchers are put back before the handles are sent off. A scene that holds none leaves the
      // present ones as they are.
      if (launchers) recallLaunchers(launchers);
      presets.moveEverybody(name, handlePositions, { dur: secondsOf(dur), ease });
      console.log(`[controlXY] Recalled scene "${name}"`);
      // Nothing above is awaited, so this is told once the move has been ordered, not when a glide
      // is over.
      sceneRecalled.tell({ name });
      return true;
    },

    deleteScene(name: string): boolean {
      if (!deleteByKind(KIND, name)) return complain(`Scene "${name}" not found`);
      console.log(`[controlXY] Deleted scene "${name}"`);
      announce("controlxy:sceneDeleted", { name });
      return true;
    },

    listScenes: () => listByKind(KIND),
    getScene: (name: string) => getByKind(KIND, name)?.data ?? null,
  };
}
