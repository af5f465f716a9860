/*
 * A small dialog gathers a choice of players and a step of level for several objects, and hands
 * both to the caller's save. Nothing is stored here: the caller works out, with changedTogether,
 * what the answer means for each object. The fields are read when the changes are applied, so
 * their last state counts.
 */
import { element } from "../../../ui/element.ts";
import { dialogButton } from "../../editors/dialogButton.ts";
import { openEditor } from "../../editors/editorPanel.ts";
import { numberField } from "../../editors/fields.ts";
import { playersField } from "../../editors/playersField.ts";
import type { AudioObject } from "../audioObjects.ts";

export interface BulkChanges {
  /** Left out where nobody has chosen any: each object keeps its own. */
  readonly playbackClients?: readonly string[];
  /** Added to the level of each. */
  readonly ampAdjust: number;
}

export interface BulkEditorOptions {
  /** In the window, in px. */
  readonly place: { readonly x: number; readonly y: number };
  readonly items: readonly AudioObject[];
  save(changes: BulkChanges): void;
}

/** Changes what several objects can have in common. */
export function openBulkEditor({ place, items, save }: BulkEditorOptions): void {
  const players = playersField("Target:", commonPlayers(items));
  // The field starts with the names that the objects share, so its value cannot tell whether
  // anybody has touched it. Without this flag, a mere change of level would cut every object down
  // to the shared names.
  let areChosen = false;
  players.control.addEventListener("change", () => {
    areChosen = true;
  });
  const amp = numberField("Amp ±:", { step: 0.01 }, 0, 0);
  amp.row.append(element("span", { class: "vlm-dialog-hint" }, "(relative)"));
  const read = (): BulkChanges => ({
    ampAdjust: amp.read(),
    ...(areChosen && { playbackClients: players.read() }),
  });
  const apply = () => {
    save(read());
    panel.close();
  };
  const panel = openEditor(
    {
      heading: `Edit ${items.length} items`,
      class: "vlm-popup vlm-audio-editor",
      place,
      read,
      onLeft: apply,
    },
    element("div", { class: "editor-body" }, players.row, amp.row),
    element(
      "div",
      { class: "vlm-dialog-actions" },
      dialogButton("Cancel", "ghost", () => panel.close()),
      dialogButton("Apply", "primary", apply),
    ),
  );
}

/**
 * Starts from the first object's names and keeps those that all others list too: [a, b] and [b, c]
 * give [b]. One object without a list empties the result, and no objects at all give an empty
 * list.
 */
function commonPlayers([first, ...others]: readonly AudioObject[]): string[] {
  const names = new Set(first?.playbackClients ?? []);
  return [...names].filter((name) => others.every(({ playbackClients }) => playbackClients?.includes(name)));
}
