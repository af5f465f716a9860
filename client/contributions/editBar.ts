/*
 * Builds the bar for editing and keeps it true to the state around it. Its buttons come from the
 * table of edit acts, which also says when each has a use. One function sets all that can change;
 * it runs once at the start and again whenever a switch, the selection, an editor, the page view
 * or one of the two lists reports a change.
 */
import { isEditorOpen, onEditor } from "../state/modes.ts";
import { onPageView } from "../state/pageView.ts";
import { element } from "../ui/element.ts";
import { pressedKey } from "../ui/keyNames.ts";
import { keysOf } from "../ui/keyTable.ts";
import { standBelowNotices } from "../ui/noticeBar.ts";
import { onSwitched } from "../ui/switches.ts";
import { annotations } from "./annotations.ts";
import { audioObjects } from "./audioObjects/audioObjects.ts";
import { howToCreate } from "./creating.ts";
import { EDIT_ACTS, type EditAct, isAtWork } from "./editActs.ts";
import { setEditMode } from "./editMode.ts";
import { makeInkToolbar } from "./ink/toolbar.ts";
import { inkTool, takeInkTool } from "./ink/tools.ts";
import { onSelection } from "./selection.ts";
import { label, signButton } from "./signButton.ts";

/** Says at the foot of the page that presses on the score edit it, holds what keys do besides, and ends it. */
export function initEditBar(): void {
  const hint = element("span", {});
  const buttons = EDIT_ACTS.map((act) => ({ act, button: buttonOf(act) }));
  const done = element(
    "button",
    { id: "edit-done", type: "button", class: "button button--primary" },
    "Done",
  );
  const status = element("p", { role: "status" }, element("strong", {}, "Editing"), " ", hint);
  const bar = element(
    "div",
    { id: "edit-bar", class: "dark-panel edit-bar", role: "toolbar", "aria-label": "Editing" },
    status,
    ...buttons.map(({ button }) => button),
    done,
  );
  // Both have to go: either ink in the hand or the edit mode alone would keep the bar open.
  done.addEventListener("click", () => {
    takeInkTool(null);
    setEditMode(false);
  });
  standBelowNotices(element("div", { class: "edit-tools" }, makeInkToolbar(), bar));

  function show(): void {
    // An editor has buttons of its own, and needs the room.
    bar.hidden = !isAtWork() || isEditorOpen();
    // What is hidden may grow stale, since the next run that shows the bar sets it all again.
    if (bar.hidden) return;
    const isInk = inkTool() !== null;
    status.hidden = isInk;
    // Written only when it differs, because a status region may be read aloud again when its text
    // is replaced.
    if (hint.textContent !== howToCreate()) hint.textContent = howToCreate();
    for (const { act, button } of buttons) {
      button.hidden = isInk && act.isForNotes === true;
      button.disabled = !act.hasUse();
    }
  }

  show();
  for (const listen of [onSwitched, onSelection, onEditor, onPageView]) listen(show);
  for (const list of [annotations, audioObjects]) list.onChange(show);
}

function buttonOf(act: EditAct): HTMLButtonElement {
  const made = signButton(act.sign, act.run);
  // The title names the first key alone, for Redo Ctrl+y and not Ctrl+Shift+z.
  const [key = ""] = keysOf(act);
  label(made, `${act.name} (${pressedKey(key)})`);
  return made;
}
