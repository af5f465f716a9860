/*
 * Builds the scenes part of a panel: a row that saves the present state under a name, and a list
 * whose entries recall or delete a scene. The work is done by `scenes`. Nothing here redraws the
 * list after a change, so whoever holds the returned `refresh` has to call it.
 */
import { askFirst } from "../../ui/askFirst.ts";
import { element } from "../../ui/element.ts";
import { scenes } from "../controlXYPresets.ts";
import { fillList, nameRow, smallButton } from "./controls.ts";

/** Keeps all pads together with what their launchers hold. `motion` is how they come back. */
export function makeScenesTab({ motion }: { motion: () => { dur: number; ease: string } }) {
  const { field, row } = nameRow(
    {
      nameId: "controlxy-scene-name",
      buttonId: "controlxy-scene-save-btn",
      hint: "Scene name",
      action: "Save",
    },
    (name) => {
      // The field is emptied only after a save that succeeded, so a refused name can be corrected.
      if (scenes.saveScene(name)) field.value = "";
    },
  );
  const list = element("div", { id: "controlxy-scene-list", class: "preset-list" });

  function remove(name: string): void {
    askFirst(`Delete scene "${name}"?`, { Cancel() {}, Delete: () => scenes.deleteScene(name) });
  }

  // `motion` is asked at the click, not when the entry is made, so that a later change of seconds
  // or ease counts.
  const makeEntry = (name: string) =>
    element(
      "div",
      { class: "controlxy-preset-item controlxy-scene-item", "data-scene": name },
      element("span", { class: "controlxy-preset-name controlxy-scene-name", title: name }, name),
      element(
        "span",
        { class: "controlxy-preset-actions controlxy-scene-actions" },
        smallButton(
          "▶",
          "Recall scene",
          () => scenes.recallScene(name, motion()),
          "controlxy-recall-scene-btn",
        ),
        smallButton("✕", "Delete scene", () => remove(name), "controlxy-delete-scene-btn"),
      ),
    );

  return {
    content: [row, list],
    refresh: () => fillList(list, scenes.listScenes(), "No scenes saved", makeEntry),
  };
}
