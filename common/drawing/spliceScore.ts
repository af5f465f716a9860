/**
 * Edits of a drawing's text. Each returns the whole new text, in which every byte outside the edit is as it
 * was, or null when the element is not there.
 */

import {
  applyChanges,
  type Change,
  type Drawing,
  type DrawnElement,
  escapeText,
  escapeValue,
  findAttribute,
} from "./drawing.ts";
import { RefusedEdit } from "./refusedEdit.ts";

/** An element as somebody has seen it: by which one is known that has no id of its own. */
export interface ElementPlace {
  /** Its number in document order; the root is 0. */
  readonly place: number;
  /** How it begins, as written. */
  readonly tag: string;
}

export interface NewAttributes {
  readonly element: DrawnElement;
  /** An empty value removes one. */
  readonly attributes: Readonly<Record<string, string>>;
}

const INKSCAPE = { "xmlns:inkscape": "http://www.inkscape.org/namespaces/inkscape" };

export function setAttributes(drawing: Drawing, all: readonly NewAttributes[]): string {
  const { root } = drawing;
  const isForeign = all.some(({ attributes }) =>
    Object.keys(attributes).some((name) => /^inkscape:/.test(name)),
  );
  // Without it, no browser opens the drawing.
  const declaring =
    isForeign && !("xmlns:inkscape" in root.attributes) ? [{ element: root, attributes: INKSCAPE }] : [];
  const joined = new Map<DrawnElement, Readonly<Record<string, string>>>();
  for (const { element, attributes } of [...declaring, ...all])
    joined.set(element, { ...joined.get(element), ...attributes });
  return applyChanges(
    drawing.text,
    Array.from(joined, ([{ start, tagEnd }, attributes]) => ({
      start,
      end: tagEnd,
      text: Object.entries(attributes).reduce(
        (tag, [name, value]) => setAttribute(tag, name, value),
        drawing.text.slice(start, tagEnd),
      ),
    })),
  );
}

/**
 * Sets attributes, and the text when the element holds nothing else. An empty or missing value removes the
 * attribute; ids and what is no attribute name are passed over.
 */
export function setSvgElementAttrs(
  drawing: Drawing,
  elementId: string,
  attrs: Readonly<Record<string, unknown>>,
  textContent?: unknown,
): string | null {
  const { text } = drawing;
  const element = findElement(drawing, elementId);
  if (!element) return null;
  const { start, tagEnd, end } = element;
  let tag = text.slice(start, tagEnd);
  for (const [name, value] of Object.entries(attrs)) {
    if (isAttributeName(name) && name !== "id") tag = setAttribute(tag, name, String(value ?? ""));
  }
  const changes: Change[] = [{ start, end: tagEnd, text: tag }];
  const contentEnd = text.indexOf("<", tagEnd);
  if (textContent !== undefined && textContent !== null && end > tagEnd && text[contentEnd + 1] === "/") {
    changes.push({ start: tagEnd, end: contentEnd, text: escapeText(String(textContent)) });
  }
  return applyChanges(text, changes);
}

export function isAttributeName(name: string): boolean {
  return /^[a-z_][\w:.-]*$/i.test(name);
}

/** Encloses the element in a new group that carries a cue. */
export function wrapSvgElement(
  drawing: Drawing,
  elementId: string,
  wrapperId: string,
  wrapperDsl: string,
): string | null {
  const element = findElement(drawing, elementId);
  if (!element) return null;
  const opening = `<g id="${escapeValue(wrapperId)}" data-velmora="${escapeValue(wrapperDsl)}">`;
  const group = [opening, contentOf(drawing, element), "</g>"].join(lineBreakOf(drawing));
  return applyChanges(drawing.text, [{ start: element.start, end: element.end, text: group }]);
}

/** Moves elements into a new group where the first of them stood, with a cue if one is given; what lay between follows. */
export function groupSvgElements(
  drawing: Drawing,
  elementIds: readonly string[],
  groupId: string,
  file: string,
  groupDsl = "",
): { ok: true; svg: string } | { ok: false; error: string } {
  const members: DrawnElement[] = [];
  for (const id of elementIds) {
    const element = findElement(drawing, id);
    if (!element) return { ok: false, error: `Element id="${id}" not found in ${file}` };
    members.push(element);
  }
  members.sort((a, b) => a.start - b.start);
  if (members.some(({ start }, at) => start < (members[at - 1]?.end ?? 0))) {
    throw new RefusedEdit("An element cannot be grouped with itself or with one inside it.");
  }
  const contents = members.map((member) => contentOf(drawing, member));
  const opening = setAttribute(`<g id="${escapeValue(groupId)}">`, "data-velmora", groupDsl);
  const group = [opening, ...contents, "</g>"].join(lineBreakOf(drawing));
  const changes = members.map(({ start, end }, at) => ({ start, end, text: at === 0 ? group : "" }));
  return { ok: true, svg: applyChanges(drawing.text, changes) };
}

/** Gives elements their first ids. Null when one is not in its place by now, has been changed, or its id has been taken. */
export function nameSvgElements(
  drawing: Drawing,
  names: readonly (ElementPlace & { readonly id: string })[],
): string | null {
  const changes: NewAttributes[] = [];
  const taken = new Set(drawing.byId.keys());
  const named = new Set<DrawnElement>();
  for (const { id, ...seen } of names) {
    const element = elementAt(drawing, seen);
    if (!element || element.attributes["id"] || named.has(element) || taken.has(id)) return null;
    taken.add(id);
    named.add(element);
    changes.push({ element, attributes: { id } });
  }
  return setAttributes(drawing, changes);
}

/** Null when it does not stand there by now, or looks different. */
export function elementAt({ elements, text }: Drawing, { place, tag }: ElementPlace): DrawnElement | null {
  const element = elements[place];
  return element && text.startsWith(tag, element.start) ? element : null;
}

/** Puts markup before the end of the drawing; null when the drawing has none. */
export function insertSvgElements(drawing: Drawing, snippet: string): string | null {
  const { text, root } = drawing;
  if (root.name !== "svg" || root.end === root.tagEnd) return null;
  const end = text.lastIndexOf("</", root.end);
  const lineBreak = lineBreakOf(drawing);
  return applyChanges(text, [{ start: end, end, text: lineBreak + snippet + lineBreak }]);
}

/** Puts the line that shows a cue's extent before its element, in place of the former; without markup, that only goes. */
export function spliceExtentLine(
  drawing: Drawing,
  hostId: string,
  groupId: string,
  markup: string,
): string | null {
  const changes: Change[] = [];
  const old = findElement(drawing, groupId);
  if (old) {
    if (old.name !== "g") throw new RefusedEdit(`"${groupId}" is no group.`);
    // With the line break that it was inserted with.
    const lineBreak = /^\r?\n/.exec(drawing.text.slice(old.end, old.end + 2))?.[0] ?? "";
    changes.push({ start: old.start, end: old.end + lineBreak.length, text: "" });
  }
  if (markup !== "") {
    const host = findElement(drawing, hostId);
    if (!host || (old && host.start >= old.start && host.end <= old.end)) return null;
    changes.push({ start: host.start, end: host.start, text: markup + lineBreakOf(drawing) });
  }
  return applyChanges(drawing.text, changes);
}

export function findElement(drawing: Drawing, id: string): DrawnElement | null {
  return findElements(drawing, id)[0] ?? null;
}

/** The elements with an id: those that write it in double quotes, or else the others. */
export function findElements({ text, byId }: Drawing, wanted: string): readonly DrawnElement[] {
  const found = byId.get(wanted) ?? [];
  const doubleQuoted = found.filter(
    ({ start, tagEnd }) => findAttribute(text.slice(start, tagEnd), "id")?.quote === '"',
  );
  return doubleQuoted.length > 0 ? doubleQuoted : found;
}

function contentOf({ text }: Drawing, { start, end }: DrawnElement): string {
  return text.slice(start, end);
}

/** An attribute that stood on a line of its own joins the line before. */
function setAttribute(tag: string, name: string, value: string): string {
  const present = findAttribute(tag, name);
  const addition = value === "" ? "" : ` ${name}="${escapeValue(value)}"`;
  if (present) return tag.slice(0, present.start) + addition + tag.slice(present.end);
  const end = tag.slice(0, tag.endsWith("/>") ? -2 : -1).trimEnd().length;
  return tag.slice(0, end) + addition + tag.slice(end);
}

function lineBreakOf({ text }: Drawing): string {
  return /\r?\n/.exec(text)?.[0] ?? "\n";
}
