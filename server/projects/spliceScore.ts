/**
 * Edits of a drawing's text. Each returns the whole new text, in which every byte outside the edit is as it
 * was, or null when the element is not there. `RefusedEdit` says why an edit would spoil the drawing.
 */
import {
  type Attribute,
  decodeValue,
  escapeText,
  escapeValue,
  readAttributes,
  readTags,
  type Tag,
} from "./markup.ts";

export class RefusedEdit extends Error {}

export interface ElementSpan {
  /** Offset of the element's first "<". */
  readonly start: number;
  /** Offset past the element. */
  readonly end: number;
  readonly content: string;
}

export function findElementSpan(svg: string, elementId: string): ElementSpan | null {
  const tag = findTag(svg, elementId);
  return tag && spanOf(svg, tag, elementId);
}

/** Sets the element's cue text; an empty one removes it. */
export function setSvgDataAttr(svg: string, elementId: string, value: string): string | null {
  return setSvgElementAttrs(svg, elementId, { "data-velmora": value });
}

/**
 * Sets attributes, and the text when the element holds nothing else. An empty or missing value removes the
 * attribute; ids and what is no attribute name are passed over.
 */
export function setSvgElementAttrs(
  svg: string,
  elementId: string,
  attrs: Readonly<Record<string, unknown>>,
  textContent?: unknown,
): string | null {
  const tag = findTag(svg, elementId);
  if (!tag) return null;
  let tagText = svg.slice(tag.start, tag.end);
  for (const [name, value] of Object.entries(attrs)) {
    if (!isAttributeName(name) || name === "id") continue;
    tagText = setAttribute(tagText, name, String(value ?? ""));
  }
  const hasText = textContent !== undefined && textContent !== null && tag.kind === "open";
  const textEnd = hasText ? svg.indexOf("<", tag.end) : tag.end;
  const isPlainText = hasText && svg.startsWith(`</${tag.name}>`, textEnd);
  const rest = isPlainText ? escapeText(String(textContent)) + svg.slice(textEnd) : svg.slice(tag.end);
  return svg.slice(0, tag.start) + tagText + rest;
}

export function isAttributeName(name: string): boolean {
  return /^[a-z_][\w:.-]*$/i.test(name);
}

/** Encloses the element in a new group that carries a cue. */
export function wrapSvgElement(
  svg: string,
  elementId: string,
  wrapperId: string,
  wrapperDsl: string,
): string | null {
  const span = findElementSpan(svg, elementId);
  if (!span) return null;
  const opening = `<g id="${escapeValue(wrapperId)}" data-velmora="${escapeValue(wrapperDsl)}">`;
  const group = [opening, span.content, "</g>"].join(lineBreakOf(svg));
  return svg.slice(0, span.start) + group + svg.slice(span.end);
}

/** Moves elements into a new group where the first of them stood; what lay between them follows it. */
export function groupSvgElements(
  svg: string,
  elementIds: readonly string[],
  groupId: string,
  file: string,
): { ok: true; svg: string } | { ok: false; error: string } {
  const spans: ElementSpan[] = [];
  for (const id of elementIds) {
    const span = findElementSpan(svg, id);
    if (!span) return { ok: false, error: `Element id="${id}" not found in ${file}` };
    spans.push(span);
  }
  spans.sort((a, b) => a.start - b.start);
  let between = "";
  let end = spans[0]?.end ?? 0;
  for (const span of spans.slice(1)) {
    if (span.start < end)
      throw new RefusedEdit("An element cannot be grouped with itself or with one inside it.");
    between += svg.slice(end, span.start);
    end = span.end;
  }
  const members = spans.map((span) => span.content);
  const group = [`<g id="${escapeValue(groupId)}">`, ...members, "</g>"].join(lineBreakOf(svg));
  return { ok: true, svg: svg.slice(0, spans[0]?.start) + group + between + svg.slice(end) };
}

export function patchSvgId(svg: string, oldId: string, newId: string): string | null {
  const found = findIds(svg, oldId);
  if (found.length === 0) return null;
  let patched = "";
  let from = 0;
  for (const { tag, attribute } of found) {
    const valueEnd = tag.start + attribute.end - 1;
    patched += svg.slice(from, valueEnd - attribute.value.length) + escapeValue(newId, attribute.quote);
    from = valueEnd;
  }
  return patched + svg.slice(from);
}

/** Puts markup before the end of the drawing; null when the drawing has none. */
export function insertSvgElements(svg: string, snippet: string): string | null {
  let end: number | null = null;
  for (const tag of readTags(svg)) if (tag.kind === "close" && tag.name === "svg") end = tag.start;
  if (end === null) return null;
  const lineBreak = lineBreakOf(svg);
  return svg.slice(0, end) + lineBreak + snippet + lineBreak + svg.slice(end);
}

/**
 * Puts the line that shows a cue's extent before the cue's element, in place of an earlier one; without markup
 * the earlier one only goes.
 */
export function spliceExtentLine(
  svg: string,
  hostId: string,
  groupId: string,
  markup: string,
): string | null {
  const old = findTag(svg, groupId);
  if (old && old.name !== "g") throw new RefusedEdit(`"${groupId}" is no group.`);
  const without = old ? cutLine(svg, spanOf(svg, old, groupId)) : svg;
  if (markup === "") return without;
  const host = findTag(without, hostId);
  return host && without.slice(0, host.start) + markup + lineBreakOf(svg) + without.slice(host.start);
}

/** Takes the line break with it that an extent line is inserted with. */
function cutLine(svg: string, span: ElementSpan): string {
  return svg.slice(0, span.start) + svg.slice(span.end).replace(/^\r?\n/, "");
}

function findTag(svg: string, id: string): Tag | null {
  return findIds(svg, id)[0]?.tag ?? null;
}

/** The tags with an id: those that write it in double quotes, or else the others. */
function findIds(svg: string, id: string): { tag: Tag; attribute: Attribute }[] {
  // Browsers read a line break in an attribute as a blank, unless it is written as an entity.
  const plain = (text: string) => text.replace(/\r\n|[\t\r\n]/g, " ");
  const wanted = plain(id);
  const found: { tag: Tag; attribute: Attribute }[] = [];
  for (const tag of readTags(svg)) {
    if (tag.kind === "close") continue;
    const attribute = readAttributes(svg.slice(tag.start, tag.end)).find(({ name }) => name === "id");
    if (attribute && plain(decodeValue(attribute.value)) === wanted) found.push({ tag, attribute });
  }
  const doubleQuoted = found.filter(({ attribute }) => attribute.quote === '"');
  return doubleQuoted.length > 0 ? doubleQuoted : found;
}

function spanOf(svg: string, tag: Tag, id: string): ElementSpan {
  const end = tag.kind === "empty" ? tag.end : endOfElement(svg, tag);
  if (end === null) throw new RefusedEdit(`Element id="${id}" has no closing tag.`);
  return { start: tag.start, end, content: svg.slice(tag.start, end) };
}

function endOfElement(svg: string, opening: Tag): number | null {
  let depth = 1;
  for (const tag of readTags(svg, opening.end)) {
    if (tag.name !== opening.name || tag.kind === "empty") continue;
    depth += tag.kind === "open" ? 1 : -1;
    if (depth === 0) return tag.end;
  }
  return null;
}

/** An attribute that stood on a line of its own joins the line before. */
function setAttribute(tagText: string, name: string, value: string): string {
  const present = readAttributes(tagText).find((attribute) => attribute.name === name);
  const addition = value === "" ? "" : ` ${name}="${escapeValue(value)}"`;
  if (present) return tagText.slice(0, present.start) + addition + tagText.slice(present.end);
  const end = tagText.length - (/\s*\/?>$/.exec(tagText)?.[0].length ?? 0);
  return tagText.slice(0, end) + addition + tagText.slice(end);
}

function lineBreakOf(svg: string): string {
  return /\r?\n/.exec(svg)?.[0] ?? "\n";
}
