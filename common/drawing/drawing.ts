/** Reads a drawing once and says where its elements stand in the text: edits leave every other byte as it was saved. */
import { SaxesParser } from "saxes";
import { RefusedEdit } from "./refusedEdit.ts";

export interface DrawnElement {
  /** With its prefix, as written. */
  readonly name: string;
  /** Their values as a browser reads them, with entities decoded. */
  readonly attributes: Readonly<Record<string, string>>;
  /** Offset of the first "<". */
  readonly start: number;
  /** Offset past its opening tag. */
  readonly tagEnd: number;
  /** Offset past the whole element; the same as `tagEnd` when it is empty. */
  readonly end: number;
}

export interface Drawing {
  readonly text: string;
  readonly root: DrawnElement;
  /** All of them in document order, the root first. */
  readonly elements: readonly DrawnElement[];
  /** Those with an id, by it, each list in document order. */
  readonly byId: ReadonlyMap<string, readonly DrawnElement[]>;
}

/** Throws when browsers could not open the drawing either. */
export function readDrawing(text: string): Drawing {
  const parser = new SaxesParser();
  const open: { -readonly [Field in keyof DrawnElement]: DrawnElement[Field] }[] = [];
  const elements: DrawnElement[] = [];
  const byId = new Map<string, DrawnElement[]>();
  parser.on("error", ({ message }) => {
    throw new RefusedEdit(`The drawing is damaged and stays as it is. At line ${message}`);
  });
  // Drawing programs declare their namespaces so.
  parser.on("doctype", (declaration) => {
    for (const [, name = "", value = ""] of declaration.matchAll(
      /<!ENTITY\s+([^\s%]+)\s+("[^"]*"|'[^']*')/g,
    )) {
      parser.ENTITIES[name] = value.slice(1, -1);
    }
  });
  parser.on("opentag", ({ name, attributes }) => {
    const tagEnd = parser.position;
    const element = { name, attributes, start: text.lastIndexOf("<", tagEnd - 1), tagEnd, end: tagEnd };
    elements.push(element);
    open.push(element);
    const { id } = attributes;
    if (id === undefined) return;
    const namesakes = byId.get(id);
    if (namesakes) namesakes.push(element);
    else byId.set(id, [element]);
  });
  parser.on("closetag", () => {
    const element = open.pop();
    if (element) element.end = parser.position;
  });
  parser.write(text).close();
  const [root] = elements;
  if (!root) throw new RefusedEdit("The drawing is empty.");
  return { text, root, elements, byId };
}

export interface WrittenAttribute {
  /** Its text between the quotes, as written. */
  readonly value: string;
  readonly quote: string;
  /** Offsets within the tag's text; the whitespace before the name belongs to the attribute. */
  readonly start: number;
  readonly nameStart: number;
  readonly end: number;
}

export function findAttribute(tagText: string, wanted: string): WrittenAttribute | undefined {
  const attributes = /\s+([^\s=]+)\s*=\s*("[^"]*"|'[^']*')/gy;
  attributes.lastIndex = tagText.search(/\s|$/);
  for (const found of tagText.matchAll(attributes)) {
    const [whole, name, quoted = ""] = found;
    if (name !== wanted) continue;
    const start = found.index;
    const nameStart = start + whole.search(/\S/);
    return {
      value: quoted.slice(1, -1),
      quote: quoted.slice(-1),
      start,
      nameStart,
      end: start + whole.length,
    };
  }
  return undefined;
}

export interface Change {
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

/** Puts each new text in the place of the old. No two may overlap. */
export function applyChanges(text: string, changes: readonly Change[]): string {
  let changed = "";
  let from = 0;
  for (const change of changes.toSorted((a, b) => a.start - b.start)) {
    changed += text.slice(from, change.start) + change.text;
    from = change.end;
  }
  return changed + text.slice(from);
}

export function escapeValue(value: string, quote = '"'): string {
  const escaped = value.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
  return quote === '"' ? escaped.replaceAll('"', "&quot;") : escaped.replaceAll("'", "&apos;");
}

export function escapeText(value: string): string {
  return value.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}
