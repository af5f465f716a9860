/*
 * Binds keys to undoing, copying, pasting and deleting across two lists, the annotations and the
 * audio objects. What is copied stays in this module and not in the system's clipboard, so it
 * outlasts a change of the selection but not a reload. Pasting reads it together with the last
 * place of the mouse, and leaves the new items chosen, ready for the next key.
 */
import type { PointerPlace } from "../ui/drag.ts";
import { answerKey, keyTable, type ToolKey } from "../ui/keyTable.ts";
import { registerKeyContext } from "../ui/pageKeys.ts";
import { annotations } from "./annotations.ts";
import { audioObjectId, audioObjects } from "./audioObjects/audioObjects.ts";
import { copyOfObject } from "./audioObjects/copyOfObject.ts";
import { isEditing, setEditMode } from "./editMode.ts";
import { redoAct, undoAct } from "./lists/acts.ts";
import { ulidLike } from "./lists/ownAuthor.ts";
import { isScoreNote } from "./notes/notePin.ts";
import { type Point, readScoreGrid } from "./scorePoints.ts";
import { select, selection } from "./selection.ts";

const LISTS = [annotations, audioObjects];
const undo = () => undoAct(LISTS);
const redo = () => redoAct(LISTS);

const hasChosen = () => isEditing() && selection.size > 0;
/**
 * Looks at the copies when it is called, not when the table is built, as they are declared further
 * down.
 */
const hasCopied = () => isEditing() && copied.notes.length + copied.objects.length > 0;

/** Keys of the edit mode, for notes and sounds alike. */
export const EDIT_KEYS: readonly ToolKey[] = [
  { key: "Ctrl+e", run: () => setEditMode(!isEditing()) },
  { key: "Ctrl+z", label: "Undo / redo", hasUse: isEditing, run: undo },
  { key: ["Ctrl+y", "Ctrl+Shift+z"], label: "Undo / redo", hasUse: isEditing, run: redo },
  { key: "Ctrl+c", label: "Copy / paste", hasUse: hasChosen, run: copy },
  { key: "Ctrl+v", label: "Copy / paste", hasUse: hasCopied, run: paste },
  { key: ["Delete", "Backspace"], hasUse: hasChosen, run: removeChosen },
];

const editKeys = keyTable(EDIT_KEYS);

/**
 * Called at load to give the variable its shape; a function declaration can be used before its
 * line.
 */
let copied = chosen();
/** Where the mouse was last seen; copies come there, or into the middle of the window. */
let pointer: PointerPlace | null = null;

export function watchEditKeys(): void {
  registerKeyContext({
    id: "edit-mode",
    yields: true,
    // Ctrl+e has to work outside the edit mode too, so the context stays active and the other keys
    // carry conditions of their own.
    isActive: () => true,
    handle: (event) => answerKey(editKeys, event),
  });
  addEventListener("pointermove", ({ pointerType, clientX, clientY }) => {
    // The event itself would keep what it met, and with it the drawing of a project that has been left.
    if (pointerType === "mouse") pointer = { clientX, clientY };
  });
}

/**
 * Chosen annotations that isScoreNote turns down are left out of a copy, though removeChosen
 * deletes them.
 */
function chosen() {
  const isChosen = ({ id }: { readonly id: string }) => selection.has(id);
  return {
    notes: annotations.items().filter(isScoreNote).filter(isChosen),
    objects: audioObjects.items().filter(isChosen),
  };
}

function copy(): void {
  copied = chosen();
}

/** The copies lie as the originals did, around the pointer, and are what is chosen now. */
function paste(): void {
  const place = pointer ?? { clientX: innerWidth / 2, clientY: innerHeight / 2 };
  const at = readScoreGrid()?.worldAt(place);
  // Without a grid there is no place on the score to paste to, and the copies are kept for another
  // try.
  if (!at) return;
  const all = [...copied.notes, ...copied.objects].map(({ placement }) => placement);
  // Halfway between the outermost places, not their mean: 10, 40 and 100 give 55. Pasted at 200
  // they all move by 145, to 155, 185 and 245. An empty list would give NaN, which hasCopied keeps
  // away.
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
  // The new time and placement come after the spread, or the original's would win.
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
  // Comes after both batches, so that the ids chosen are already in the lists.
  select(...[...notes, ...objects].map(({ id }) => id));
}

function removeChosen(): void {
  // A copy of the ids, so that a selection that shrinks during the removal cannot cut the loop
  // short. An id does not tell its list, so both are asked to remove it.
  const ids = [...selection];
  for (const list of LISTS) {
    list.batch(() => {
      for (const id of ids) list.remove(id);
    });
  }
  select();
}
