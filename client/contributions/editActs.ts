import { isMusic } from "../transport/gestures/takenTargets.ts";
import type { PointerPlace } from "../ui/drag.ts";
import { answerKey, keyTable, type ToolKey } from "../ui/keyTable.ts";
import { registerKeyContext } from "../ui/pageKeys.ts";
import { tellSwitched } from "../ui/switches.ts";
import { annotations } from "./annotations.ts";
import { audioObjectId, audioObjects } from "./audioObjects/audioObjects.ts";
import { copyOfObject } from "./audioObjects/copyOfObject.ts";
import { isEditing, setEditMode } from "./editMode.ts";
import { chosenGroups, deleteSelectedGroup } from "./ink/chosenGroups.ts";
import { inkTool } from "./ink/tools.ts";
import { canRedo, canUndo, redoAct, undoAct } from "./lists/acts.ts";
import { ulidLike } from "./lists/ownAuthor.ts";
import { isScoreNote } from "./notes/notePin.ts";
import { type Point, readScoreGrid } from "./scorePoints.ts";
import { select, selection } from "./selection.ts";

/** What performers do with what they have written, by a key or by its button in the edit bar. */
export interface EditAct extends ToolKey {
  readonly name: string;
  readonly sign: `#sign-${string}`;
  /** Without a button while ink is in the hand. */
  readonly isForNotes?: true;
  hasUse(): boolean;
}

const LISTS = [annotations, audioObjects];

/** While notes and sounds can be changed, or ink is in the hand. */
export const isAtWork = (): boolean => isEditing() || inkTool() !== null;

export const EDIT_ACTS: readonly EditAct[] = [
  {
    key: "Ctrl+z",
    label: "Undo / redo",
    name: "Undo",
    sign: "#sign-undo-2",
    hasUse: () => isAtWork() && canUndo(LISTS),
    run: () => undoAct(LISTS),
  },
  {
    key: ["Ctrl+y", "Ctrl+Shift+z"],
    label: "Undo / redo",
    name: "Redo",
    sign: "#sign-redo-2",
    hasUse: () => isAtWork() && canRedo(LISTS),
    run: () => redoAct(LISTS),
  },
  {
    key: "Ctrl+c",
    label: "Copy / paste",
    name: "Copy",
    sign: "#sign-copy",
    isForNotes: true,
    hasUse: () => isEditing() && selection.size > 0,
    run: copy,
  },
  {
    key: "Ctrl+v",
    label: "Copy / paste",
    name: "Paste",
    sign: "#sign-clipboard-paste",
    isForNotes: true,
    hasUse: () => isEditing() && copied.notes.length + copied.objects.length > 0,
    run: paste,
  },
  {
    key: ["Delete", "Backspace"],
    label: "Delete what is chosen",
    name: "Delete",
    sign: "#sign-trash-2",
    hasUse: () => isAtWork() && selection.size + chosenGroups.size > 0,
    run: removeChosen,
  },
];

export const EDIT_KEYS: readonly ToolKey[] = [
  { key: "Ctrl+e", run: () => setEditMode(!isEditing()) },
  ...EDIT_ACTS,
];

const editKeys = keyTable(EDIT_KEYS);

let copied = chosen();
/** Where the mouse is on the score. Copies come there, and else into the middle of the window. */
let pointer: PointerPlace | null = null;

export function watchEditKeys(): void {
  registerKeyContext({
    id: "edit-mode",
    yields: true,
    isActive: () => true,
    handle: (event) => answerKey(editKeys, event),
  });
  addEventListener("pointermove", ({ pointerType, target, clientX, clientY }) => {
    // The event itself would keep what it met, and with it the drawing of a project that has been left.
    pointer = pointerType === "mouse" && isMusic(target) ? { clientX, clientY } : null;
  });
}

function chosen() {
  const isChosen = ({ id }: { readonly id: string }) => selection.has(id);
  return {
    notes: annotations.items().filter(isScoreNote).filter(isChosen),
    objects: audioObjects.items().filter(isChosen),
  };
}

function copy(): void {
  copied = chosen();
  tellSwitched();
}

/** The copies lie as the originals did, around the pointer, and are what is chosen now. */
function paste(): void {
  const place = pointer ?? { clientX: innerWidth / 2, clientY: innerHeight / 2 };
  const at = readScoreGrid()?.worldAt(place);
  if (!at) return;
  const all = [...copied.notes, ...copied.objects].map(({ placement }) => placement);
  const middle = (places: readonly number[]) => (Math.min(...places) + Math.max(...places)) / 2;
  const by = { x: at.x - middle(all.map(({ x }) => x)), y: at.y - middle(all.map(({ y }) => y)) };
  const moved = <Place extends Point>(from: Place): Place => ({
    ...from,
    x: from.x + by.x,
    y: from.y + by.y,
  });
  const createdAt = Date.now();
  const notes = copied.notes.map((note) => ({
    ...note,
    id: ulidLike(),
    createdAt,
    placement: moved(note.placement),
  }));
  const objects = copied.objects.map((object) => ({
    ...copyOfObject(object, audioObjectId()),
    createdAt,
    placement: moved(object.placement),
  }));
  annotations.batch(() => {
    for (const note of notes) annotations.put(note);
  });
  audioObjects.batch(() => {
    for (const object of objects) audioObjects.put(object);
  });
  select(...[...notes, ...objects].map(({ id }) => id));
}

function removeChosen(): void {
  deleteSelectedGroup();
  const ids = [...selection];
  for (const list of LISTS) {
    list.batch(() => {
      for (const id of ids) list.remove(id);
    });
  }
  select();
}
