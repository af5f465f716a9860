import { changeWritten } from "../../common/drawing/changeWritten.ts";
import {
  applyChanges,
  type Change,
  type Drawing,
  type DrawnElement,
  escapeValue,
  findAttribute,
} from "../../common/drawing/drawing.ts";
import { idsInAttribute, idsInRules, renameIds } from "../../common/drawing/idsInMarkup.ts";
import { NAMES_BESIDE_ID } from "../../common/drawing/namesBesideId.ts";
import { isCueId } from "./kinds/cueWords.ts";
import { shapesNamed } from "./shapesNamed.ts";
import { plainId } from "./speltNames.ts";

const CUE_TEXTS: readonly string[] = ["data-velmora", "inkscape:label", ...NAMES_BESIDE_ID];

/** Gives elements other ids in a drawing's text. All that names them there follows, and no other character changes. */
export function renameElements(drawing: Drawing, renamed: ReadonlyMap<DrawnElement, string>): string {
  const newIds = new Map(renamed);
  const names = new Map<string, string>();
  for (const [element, id] of renamed) addNames(element, id);
  // A cue that stands in an id may name one of them, and gives its element another id in turn.
  for (const element of drawing.elements.filter(hasCueInId).sort(byLengthOfId)) {
    const cue = plainId(element.attributes["id"]!);
    const changes = newIds.has(element) ? [] : renameIds(shapesNamed(cue), names);
    if (changes.length === 0) continue;
    newIds.set(element, applyChanges(cue, changes));
    addNames(element, newIds.get(element)!);
  }
  return applyChanges(drawing.text, [
    ...Array.from(newIds, ([element, id]) => {
      const { start, end, quote } = writtenValue(drawing, element, "id");
      return { start, end, text: escapeValue(id, quote) };
    }),
    ...drawing.elements.flatMap((element) => changesIn(drawing, element, names)),
  ]);

  /** Notes an element's new name: of several with one id, the first is meant. */
  function addNames(element: DrawnElement, newId: string): void {
    const { id = "" } = element.attributes;
    if (drawing.byId.get(id)?.[0] !== element) return;
    names.set(id, newId);
    if (!drawing.byId.has(plainId(id))) names.set(plainId(id), newId);
  }
}

function hasCueInId({ attributes: { id = "", "data-velmora": cue } }: DrawnElement): boolean {
  return cue === undefined && isCueId(plainId(id));
}

/** Sorts shorter ids first: a cue that stands in an id and names another one is longer than that. */
function byLengthOfId({ attributes: one }: DrawnElement, { attributes: other }: DrawnElement): number {
  return one["id"]!.length - other["id"]!.length;
}

function changesIn(drawing: Drawing, element: DrawnElement, names: ReadonlyMap<string, string>): Change[] {
  const { name: tag, attributes, tagEnd, end } = element;
  const changes = Object.entries(attributes).flatMap(([name, value]) => {
    if (name === "id") return [];
    const find = CUE_TEXTS.includes(name) ? shapesNamed : (text: string) => idsInAttribute(name, text);
    if (renameIds(find(value), names).length === 0) return [];
    const { start, written, quote } = writtenValue(drawing, element, name);
    return changeWritten(written, (text) => renameIds(find(text), names)).map((change) => ({
      start: start + change.start,
      end: start + change.end,
      text: escapeValue(change.text, quote),
    }));
  });
  if (!/^(?:\w+:)?style$/.test(tag)) return changes;
  const rules = changeWritten(drawing.text.slice(tagEnd, end), (text) => renameIds(idsInRules(text), names));
  return [
    ...changes,
    ...rules.map((each) => ({ ...each, start: tagEnd + each.start, end: tagEnd + each.end })),
  ];
}

/** An attribute's value as it is written, and where. */
function writtenValue({ text }: Drawing, { start: tagStart, tagEnd }: DrawnElement, name: string) {
  const { value: written, quote, end: tagged } = findAttribute(text.slice(tagStart, tagEnd), name)!;
  const end = tagStart + tagged - 1;
  return { start: end - written.length, end, written, quote };
}
