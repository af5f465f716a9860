import { type CueEdit, cueBefore, cueOf } from "../../../common/drawing/applyEdit.ts";
import {
  applyChanges,
  type Drawing,
  type DrawnElement,
  readDrawing,
} from "../../../common/drawing/drawing.ts";
import { elementKey } from "../../../common/drawing/elementKey.ts";
import { renameIds } from "../../../common/drawing/idsInMarkup.ts";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { type NewAttributes, setAttributes } from "../../../common/drawing/spliceScore.ts";
import { shapesNamed } from "../shapesNamed.ts";
import { cueTextIn } from "../speltNames.ts";
import { type AnyEdit, makeEdit } from "./makeEdit.ts";
import { idsIn, type KnownElement, lookOf, type SavedEdit, shownBy } from "./savedEdits.ts";

export interface BroughtBack {
  /** Of the drawing, with all that could be made once more. */
  readonly svg: string;
  /** All that it was asked for; what the drawing had lost says so. */
  readonly edits: readonly SavedEdit[];
}

/** Makes once more what the page has done to a drawing, where another program has saved an older copy over it. */
export function bringBack(drawing: Drawing, file: string, edits: readonly SavedEdit[]): BroughtBack {
  const lost = new Map<SavedEdit, "again" | "gone">();
  let now = openFor(drawing, file);
  const missing = edits.slice(edits.findLastIndex((one) => !one.lost && isSurelyThere(one, now)) + 1);
  const wanted = edits.filter((one) => one.lost || missing.includes(one));

  // Cues may belong on elements that have to be made first.
  for (const one of wanted.filter(({ change }) => change.edit !== "set-svg-attr")) {
    if (isThere(one, now) || hasAnotherName(one, now)) continue;
    const made = makeAgain(one, now);
    lost.set(one, made === null ? "gone" : "again");
    if (made !== null) now = openFor(readDrawing(made), file);
  }
  const inPresentNames = findNames(wanted, now);
  const cues: NewAttributes[] = [];
  for (const one of wanted) {
    const { change, on, former } = one;
    if (change.edit !== "set-svg-attr") continue;
    const [known] = on;
    const element = known && now.find(known);
    if (!element) {
      if (!standsSomewhere(change, now)) lost.set(one, "gone");
    } else if (!isThere(one, now) && former.includes(cueBefore(element, change))) {
      lost.set(one, "again");
      cues.push({ element, attributes: cueOf({ ...change, value: inPresentNames(change.value) }) });
    }
  }
  return {
    svg: setAttributes(now.drawing, cues),
    edits: edits.map(({ lost: _, ...one }, at) => {
      const how = lost.get(edits[at]!);
      return how ? { ...one, lost: how } : one;
    }),
  };
}

export interface Searched {
  readonly drawing: Drawing;
  readonly file: string;
  find(known: KnownElement): DrawnElement | undefined;
}

/** Has elements found by their keys, or else as the only ones that look the same. */
export function openFor(drawing: Drawing, file: string): Searched {
  let keyed: ReadonlyMap<string, DrawnElement> | undefined;
  let looking: ReadonlyMap<string, readonly DrawnElement[]> | undefined;
  return {
    drawing,
    file,
    find({ key, look }) {
      keyed ??= new Map(
        drawing.elements.map((element, place) => [elementKey(drawing, element, place, file), element]),
      );
      const found = keyed.get(key);
      if (found) return found;
      looking ??= groupBy(drawing.elements, (element) => lookOf(drawing, element));
      const [only, ...others] = looking.get(look) ?? [];
      return others.length === 0 ? only : undefined;
    },
  };
}

function groupBy(elements: readonly DrawnElement[], nameOf: (element: DrawnElement) => string) {
  const groups = new Map<string, DrawnElement[]>();
  for (const element of elements) {
    const name = nameOf(element);
    const group = groups.get(name);
    if (group) group.push(element);
    else groups.set(name, [element]);
  }
  return groups;
}

function isThere(one: SavedEdit, { drawing, find }: Searched): boolean {
  const { change, on } = one;
  if (change.edit !== "set-svg-attr") return drawing.byId.has(shownBy(one));
  const element = on[0] && find(on[0]);
  if (one.isDrawn) return element !== undefined && saidIn(element, change) !== "";
  return element !== undefined && cueBefore(element, change) === change.value;
}

/** What an element says by its cue, wherever that stands, or in another attribute. */
export function saidIn({ attributes }: DrawnElement, { attribute }: Pick<CueEdit, "attribute">): string {
  return attribute ? (attributes[attribute] ?? "") : cueTextIn((name) => attributes[name]);
}

/** Whether the text stands anywhere in the drawing: its shape may have got another name and another look at once. */
function standsSomewhere(change: CueEdit, { drawing }: Searched): boolean {
  return change.value === "" || drawing.elements.some((one) => cueBefore(one, change) === change.value);
}

/** Whether somebody has written another name on purpose, where a name is the cue. */
function hasAnotherName({ change, on, former }: SavedEdit, { find }: Searched): boolean {
  const named = change.edit === "patch-svg-id" && on[0] && find(on[0]);
  return named ? !former.includes(named.attributes["id"] ?? "") : false;
}

/** Brings the names in cues up to date: a drawing program may have given shapes other ids. */
function findNames(edits: readonly SavedEdit[], { drawing, find }: Searched): (cue: string) => string {
  const names = edits.flatMap((one): (readonly [string, string])[] => {
    const name = shownBy(one);
    if (one.change.edit !== "name-svg-elements" || drawing.byId.has(name)) return [];
    const id = find(one.on[0]!)?.attributes["id"];
    return id ? [[name, id]] : [];
  });
  return (cue) => applyChanges(cue, renameIds(shapesNamed(cue), new Map(names)));
}

/** Whether the drawing was saved by somebody who knew of this edit: what is missing of those before has gone on purpose. */
function isSurelyThere(one: SavedEdit, searched: Searched): boolean {
  const { change, former } = one;
  const written = change.edit === "set-svg-attr" ? change.value : shownBy(one);
  return !former.includes(written) && isThere(one, searched);
}

/** The drawing's new text; null when something stands in the way. */
function makeAgain(one: SavedEdit, { drawing, file, find }: Searched): string | null {
  const { change, on } = one;
  if (change.edit === "insert-svg-elements" && idsIn(change.snippet).some((id) => drawing.byId.has(id)))
    return null;
  const elements = on.flatMap((known) => find(known) ?? []);
  if (elements.length < on.length) return null;
  const ids = elements.map(({ attributes }) => attributes["id"] ?? "");
  if (change.edit === "name-svg-elements") {
    const [element] = elements;
    // The drawing program has named it meanwhile, and may speak of it by that name.
    return ids[0] || !element
      ? drawing.text
      : setAttributes(drawing, [{ element, attributes: { id: shownBy(one) } }]);
  }
  try {
    return makeEdit(drawing, file, onElements(change, ids));
  } catch (error) {
    if (error instanceof RefusedEdit) return null;
    throw error;
  }
}

function onElements(change: AnyEdit, ids: readonly string[]): AnyEdit {
  const [first = ""] = ids;
  if (change.edit === "group-elements") return { ...change, elementIds: ids };
  if (change.edit === "wrap-svg-element") return { ...change, elementId: first };
  return change.edit === "patch-svg-id" ? { ...change, oldId: first } : change;
}
