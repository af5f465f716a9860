/**
 * Reads the tags of an XML text and where they stand, and nothing else: an edit must leave every other byte of
 * a drawing as its author saved it.
 */

export interface Tag {
  readonly kind: "open" | "close" | "empty";
  /** With its prefix, as written. */
  readonly name: string;
  /** Offset of the "<". */
  readonly start: number;
  /** Offset past the ">". */
  readonly end: number;
}

export interface Attribute {
  readonly name: string;
  /** As written between its quotes: entities are not decoded. */
  readonly value: string;
  readonly quote: '"' | "'";
  /** Offsets within the tag's text; the whitespace before the name belongs to the attribute. */
  readonly start: number;
  readonly end: number;
}

/** What a reader passes over as a whole, and how it ends. */
const PASSED_OVER = [
  ["<!--", "-->"],
  ["<![CDATA[", "]]>"],
  ["<?", "?>"],
] as const;

const TAG_NAME = /<(\/?)([^\s<>/"'=!?]+)/y;

/** The tags in their order, from an offset on. Comments, CDATA and declarations are passed over. */
export function* readTags(text: string, from = 0): Generator<Tag> {
  let start = text.indexOf("<", from);
  while (start >= 0) {
    const end = endOfPassedOver(text, start);
    if (end) {
      start = text.indexOf("<", end);
      continue;
    }
    TAG_NAME.lastIndex = start;
    const [head, slash, name] = TAG_NAME.exec(text) ?? [];
    const past = head && name ? endOfTag(text, start + head.length) : 0;
    if (name && past) {
      const kind = slash ? "close" : text[past - 2] === "/" ? "empty" : "open";
      yield { kind, name, start, end: past };
    }
    start = text.indexOf("<", past || start + 1);
  }
}

const ATTRIBUTE_NAME = /\s+([^\s<>/"'=]+)\s*=\s*(["'])/y;

/** The attributes in the text of one tag. Reading ends at the first thing that is none. */
export function readAttributes(tagText: string): Attribute[] {
  const attributes: Attribute[] = [];
  let at = tagText.search(/[\s/>]/);
  while (true) {
    ATTRIBUTE_NAME.lastIndex = at;
    const [head, name, quote] = ATTRIBUTE_NAME.exec(tagText) ?? [];
    if (!head || !name || !(quote === '"' || quote === "'")) return attributes;
    const valueStart = at + head.length;
    const valueEnd = tagText.indexOf(quote, valueStart);
    if (valueEnd < 0) return attributes;
    attributes.push({
      name,
      quote,
      value: tagText.slice(valueStart, valueEnd),
      start: at,
      end: valueEnd + 1,
    });
    at = valueEnd + 1;
  }
}

const ENTITIES: Readonly<Record<string, string>> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" };

/** Entities that the drawing itself declares stay. A number that no character has gives U+FFFF, which is none. */
export function decodeValue(value: string): string {
  return value.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w+));/gi, (whole, hex, decimal, name) => {
    if (name) return Object.hasOwn(ENTITIES, name) ? (ENTITIES[name] ?? whole) : whole;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return code <= 0x10ffff ? String.fromCodePoint(code) : "\uffff";
  });
}

export function escapeValue(value: string, quote: '"' | "'" = '"'): string {
  const escaped = value.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
  return quote === '"' ? escaped.replaceAll('"', "&quot;") : escaped.replaceAll("'", "&apos;");
}

export function escapeText(value: string): string {
  return value.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}

function endOfPassedOver(text: string, start: number): number | null {
  for (const [opening, closing] of PASSED_OVER) {
    if (!text.startsWith(opening, start)) continue;
    const end = text.indexOf(closing, start + opening.length);
    return end < 0 ? text.length : end + closing.length;
  }
  return text.startsWith("<!", start) ? endOfDeclaration(text, start) : null;
}

/** A document type may hold declarations of its own in "[ ]", with ">" inside and quotes. */
function endOfDeclaration(text: string, start: number): number {
  let depth = 0;
  for (let at = start; at < text.length; at++) {
    const character = text[at];
    if (text.startsWith("<!--", at)) {
      at = text.indexOf("-->", at) + 2;
      if (at < 2) return text.length;
    } else if (character === '"' || character === "'") {
      const closing = text.indexOf(character, at + 1);
      if (closing < 0) return text.length;
      at = closing;
    } else if (character === "[") depth++;
    else if (character === "]") depth--;
    else if (character === ">" && depth <= 0) return at + 1;
  }
  return text.length;
}

/** Past the ">" that is in no quotes; 0 when the text ends first. */
function endOfTag(text: string, from: number): number {
  for (let at = from; at < text.length; at++) {
    const character = text[at];
    if (character === ">") return at + 1;
    if (character !== '"' && character !== "'") continue;
    at = text.indexOf(character, at + 1);
    if (at < 0) return 0;
  }
  return 0;
}
