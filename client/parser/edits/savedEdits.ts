import { cueBefore, findCued } from "../../../common/drawing/applyEdit.ts";
import type { Drawing, DrawnElement } from "../../../common/drawing/drawing.ts";
import { elementKey } from "../../../common/drawing/elementKey.ts";
import { elementAt } from "../../../common/drawing/spliceScore.ts";
import type { AnyEdit } from "./makeEdit.ts";

/** An edit that was saved in the page. A drawing program that has the older drawing open may write over it. */
export interface SavedEdit {
  readonly change: AnyEdit;
  /** The elements that it was made on. */
  readonly on: readonly KnownElement[];
  /** The cue texts or ids that it has replaced; none for what makes an element. */
  readonly former: readonly string[];
  /** It was not made here: its cue was written in a drawing program, and has gone with a save from there. */
  readonly isDrawn?: true;
  /** It has been written over, and can be made once more or not. Nobody has decided yet. */
  readonly lost?: "again" | "gone";
}

/** Drawing programs may give an element another id. */
export interface KnownElement {
  readonly key: string;
  readonly look: string;
}

/** What the page has done to a drawing in one step. */
export interface EditNote {
  readonly saved: readonly SavedEdit[];
  /** Ids that it has taken away. */
  readonly removed: readonly string[];
}

/** Older files know cues alone, by the key of their element. */
export type SavedCues = Readonly<
  Record<string, { readonly cue: string; readonly former: readonly string[] }>
>;

export function editsOfCues(cues: SavedCues): SavedEdit[] {
  return Object.entries(cues).map(([key, { cue, former }]) => ({
    change: { edit: "set-svg-attr", elementId: key, value: cue },
    on: [{ key, look: "" }],
    former,
  }));
}

const NOTHING: EditNote = { saved: [], removed: [] };

/** What is to be remembered of an edit, by the drawing as it was before. */
export function noteEdit(drawing: Drawing, file: string, change: AnyEdit): EditNote {
  const know = (element: DrawnElement): KnownElement => ({
    key: elementKey(drawing, element, drawing.elements.indexOf(element), file),
    look: lookOf(drawing, element),
  });
  const byIds = (ids: readonly string[]) => ids.flatMap((id) => drawing.byId.get(id)?.slice(0, 1) ?? []);
  const save = (elements: readonly DrawnElement[], former: readonly string[] = []): EditNote => ({
    saved: [{ change, on: elements.map(know), former }],
    removed: [],
  });
  switch (change.edit) {
    case "set-svg-attr": {
      const element = findCued(drawing, file, change);
      return save([element], [cueBefore(element, change)]);
    }
    case "patch-svg-id":
      return save(byIds([change.oldId]), [change.oldId]);
    case "group-elements":
      return save(byIds(change.elementIds));
    case "wrap-svg-element":
      return save(byIds([change.elementId]));
    case "insert-svg-elements":
      return idsIn(change.snippet).length > 0 ? save([]) : NOTHING;
    case "name-svg-elements":
      return {
        ...NOTHING,
        saved: change.elements.flatMap((one) => {
          const element = elementAt(drawing, one);
          return element ? { change: { ...change, elements: [one] }, on: [know(element)], former: [] } : [];
        }),
      };
    // The lines of sounds are drawn anew by their cues. What else goes so, was made here.
    case "upsert-extent-line": {
      const [old] = change.markup ? [] : byIds([change.groupId]);
      const inside = drawing.elements.filter(({ start, end }) => old && start >= old.start && end <= old.end);
      return { saved: [], removed: inside.flatMap(({ attributes }) => attributes["id"] ?? []) };
    }
  }
}

/** The edits in the order in which each was last made. */
export function withNote(edits: readonly SavedEdit[], { saved, removed }: EditNote): readonly SavedEdit[] {
  return saved.reduce(
    (known, next) => {
      const before = known.find((one) => goesOnFrom(next, one));
      const others = known.filter((one) => one !== before);
      if (!before) return [...others, next];
      return [
        ...others,
        { ...next, on: before.on, former: [...new Set([...before.former, ...next.former])] },
      ];
    },
    edits.filter((one) => !removed.includes(shownBy(one))),
  );
}

/** Whether an edit replaces an earlier one, which rewrites the same cue or name, or makes the same element. */
function goesOnFrom(next: SavedEdit, one: SavedEdit): boolean {
  const { change } = next;
  if (one.change.edit !== change.edit) return false;
  const isRenamed = change.edit === "patch-svg-id" && shownBy(one) === change.oldId;
  return isRenamed || isInPlaceOf(next, one);
}

/** Whether both write the same: an element has a cue, and a name. */
export function isInPlaceOf(next: SavedEdit, one: SavedEdit): boolean {
  const attributeOf = ({ change }: SavedEdit) =>
    ("attribute" in change && change.attribute) || "data-velmora";
  return shownBy(next) === shownBy(one) && attributeOf(next) === attributeOf(one);
}

/** The key of the element in which an edit is seen. */
export function shownBy({ change, on }: SavedEdit): string {
  switch (change.edit) {
    case "insert-svg-elements":
      return idsIn(change.snippet)[0] ?? "";
    case "group-elements":
      return change.groupId;
    case "wrap-svg-element":
      return change.wrapperId;
    case "patch-svg-id":
      return change.newId;
    case "name-svg-elements":
      return change.elements[0]?.id ?? "";
    default:
      return on[0]?.key ?? "";
  }
}

export function idsIn(snippet: string): string[] {
  return Array.from(snippet.matchAll(/\sid=(["'])(.*?)\1/g), ([, , id = ""]) => id);
}

const NAMES = /\s+(?:id|data-velmora|data-name|serif:id|inkscape:label)\s*=\s*(?:"[^"]*"|'[^']*')/g;

/** Tells an element from others by all but its names and cues. */
export function lookOf({ text }: Drawing, { start, end }: DrawnElement): string {
  const look = text.slice(start, end).replaceAll(NAMES, "").replaceAll(/\s+/g, "");
  let hash = 0;
  for (let at = 0; at < look.length; at++) hash = (Math.imul(hash, 31) + look.charCodeAt(at)) | 0;
  return `${look.length} ${hash}`;
}
