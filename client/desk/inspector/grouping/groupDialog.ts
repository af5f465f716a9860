/*
 * Asks for a group's name and cue, checks both, and writes the group into the drawing's file.
 * Nothing is saved until the checks pass; then the members get their ids, one edit wraps or groups
 * them, and editing is resumed at the new group. A failure on the way is told in the dialog, which
 * stays open for another try.
 */
import type { DrawingEdit } from "../../../../common/drawing/applyEdit.ts";
import { reasonOf } from "../../../core/askServer.ts";
import { sourceOf } from "../../../score/drawingSource.ts";
import { button, messageLine, openDialogCard } from "../../../ui/dialogCard.ts";
import { element } from "../../../ui/element.ts";
import { checkCueText } from "../checks/checkCueText.ts";
import { freeName, isPlainName, PLAIN_NAME } from "../choosing/names.ts";
import type { WrittenElement } from "../choosing/writtenElements.ts";
import { editFile } from "../saving/editFile.ts";
import { reopenAt } from "../saving/resumeEditing.ts";
import { nameElements } from "../saving/saveCue.ts";
import { keepUngrouped } from "./undoGroup.ts";

/** Asks what a group is called and does, and draws it. All screens open the drawing anew then. */
export function openGroupDialog(drawing: SVGSVGElement, members: readonly WrittenElement[]): void {
  const isSingle = members.length === 1;
  // Starts with a free name, selected below so that typing replaces it.
  const name = element("input", {
    value: freeName("group", drawing),
    autocomplete: "off",
    spellcheck: "false",
  });
  const cue = element("textarea", {
    class: "cue-text",
    rows: "3",
    spellcheck: "false",
    autocapitalize: "off",
    placeholder: `propagate(rotate(dur:$\{1}), rnd(2, 8))`,
  });
  const { line, say } = messageLine("group-message");
  const save = button("Group", () => void draw(), { class: "button button--primary" });
  const { close } = openDialogCard(
    "group-dialog",
    isSingle ? "Group one element" : `Group ${members.length} elements`,
    element("label", { class: "cue-field" }, "Name", name),
    element("label", { class: "cue-field" }, isSingle ? "Cue" : "Cue, if it has one", cue),
    element(
      "p",
      { class: "vlm-dialog-hint" },
      "A cue is for the group as a whole. propagate(…) gives each element in it a cue of its own.",
    ),
    line,
    element(
      "div",
      { class: "dialog-footer" },
      button("Cancel", () => close()),
      save,
    ),
  );
  name.select();

  async function draw(): Promise<void> {
    const id = name.value.trim();
    // Line breaks, with the blanks around them, become one space: "a", a break and "  b" give "a
    // b".
    const text = cue.value.replaceAll(/\s*[\r\n]\s*/g, " ").trim();
    // Problems that are not fatal do not hold up the group.
    const problem = checkCueText(text).find(({ isFatal }) => isFatal)?.text;
    if (!isPlainName(id)) say(PLAIN_NAME, "bad");
    else if (freeName(id, drawing) !== id) say(`Something is called “${id}” already.`, "bad");
    else if (problem) say(problem, "bad");
    else if (isSingle && !text) say("A group of one element needs a cue.", "bad");
    else {
      // Keeps a second press from grouping twice. Only a failure enables it again, as success
      // closes the dialog.
      save.disabled = true;
      say("Saving…");
      try {
        // Has to finish before the group is written; if it throws, the drawing is not touched.
        await keepUngrouped(sourceOf(drawing)?.file, id);
        await saveGroup(drawing, members, id, text);
        close();
      } catch (error) {
        say(`Not grouped: ${reasonOf(error)}`, "bad");
        save.disabled = false;
      }
    }
  }
}

async function saveGroup(
  drawing: SVGSVGElement,
  members: readonly WrittenElement[],
  groupId: string,
  cue: string,
): Promise<void> {
  const file = sourceOf(drawing)?.file ?? "";
  // Comes before the ids are read, because both edits below refer to the members by id.
  await nameElements(drawing, members);
  const [elementId = "", ...others] = members.map(({ id }) => id);
  // One member "a" is wrapped; "a", "b" and "c" are grouped, with "a" put back in front of the
  // others.
  const edit: DrawingEdit =
    others.length === 0
      ? { edit: "wrap-svg-element", elementId, wrapperId: groupId, wrapperDsl: cue }
      : { edit: "group-elements", elementIds: [elementId, ...others], groupId, groupDsl: cue };
  await editFile(file, edit);
  // Waits for the edit, since the group is not in the file before that.
  await reopenAt(groupId);
}
