/**
 * What people send to be written into a drawing. One unbalanced tag would make the whole score unreadable, and
 * a script in it would run on every device that shows it.
 */
import { decodeValue, readAttributes, readTags } from "./markup.ts";
import { isAttributeName, RefusedEdit } from "./spliceScore.ts";

const NAME = String.raw`[\p{L}_][\p{L}\p{N}_.-]*(?::[\p{L}_][\p{L}\p{N}_.-]*)?`;
const QUALIFIED_NAME = new RegExp(`^${NAME}$`, "u");
const ENTITY = String.raw`&(?:amp|lt|gt|quot|apos|#\d+|#x[\dA-Fa-f]+);`;
const VALUE = `"[^"<&]*(?:${ENTITY}[^"<&]*)*"|'[^'<&]*(?:${ENTITY}[^'<&]*)*'`;

/** One piece of well-formed markup: text, a comment, quoted text, a closing tag or an opening one. */
const PIECE = new RegExp(
  [
    String.raw`(?:(?!\]\]>)[^<&]|${ENTITY})+`,
    "<!--(?:(?!--)[^])*-->",
    String.raw`<!\[CDATA\[[^]*?\]\]>`,
    String.raw`</(?<closed>${NAME})\s*>`,
    String.raw`<(?<opened>${NAME})(?:\s+${NAME}\s*=\s*(?:${VALUE}))*\s*(?<empty>/?)>`,
  ].join("|"),
  "uy",
);

/** Throws unless the markup can stand in the drawing, directly below its root. */
export function checkMarkup(markup: string, svg: string): void {
  checkCharacters(decodeValue(markup));
  const open = [{ name: "", prefixes: declaredPrefixes(svg) }];
  for (let at = 0; at < markup.length; at = PIECE.lastIndex) {
    PIECE.lastIndex = at;
    const piece = PIECE.exec(markup);
    const parent = open.at(-1);
    if (!piece || !parent) throw notWellFormed(markup, at);
    const { closed, opened, empty } = piece.groups ?? {};
    if (closed && (open.length === 1 || open.pop()?.name !== closed)) throw notWellFormed(markup, at);
    if (!opened) continue;
    if (opened.startsWith("xml")) throw notWellFormed(markup, at);
    const attributes = readAttributes(piece[0]);
    const names = attributes.map((attribute) => attribute.name);
    const isDeclaredWrongly = attributes.some(
      ({ name, value }) => name === "xmlns:xml" || (name.startsWith("xmlns:") && value === ""),
    );
    if (new Set(names).size < names.length || isDeclaredWrongly) throw notWellFormed(markup, at);
    const prefixes = [...parent.prefixes, ...names.flatMap(declaredPrefix)];
    for (const name of [opened, ...names]) checkPrefix(name, prefixes);
    if (/^(.*:)?script$/i.test(opened)) throw new RefusedEdit("A score may hold no scripts.");
    for (const { name, value } of attributes) checkAttribute(name, decodeValue(value));
    if (!empty) open.push({ name: opened, prefixes });
  }
  if (open.length > 1) throw notWellFormed(markup, markup.length);
}

/** Throws unless the attributes can be set on an element of the drawing. */
export function checkAttributes(attrs: Readonly<Record<string, unknown>>, svg: string): void {
  const prefixes = declaredPrefixes(svg);
  for (const [name, value] of Object.entries(attrs)) {
    if (/^xmlns(:|$)/.test(name)) throw new RefusedEdit(`"${name}" belongs to the whole drawing.`);
    if (!isAttributeName(name) || value === null || value === "") continue;
    if (!QUALIFIED_NAME.test(name)) throw new RefusedEdit(`"${name}" is no name for an attribute.`);
    checkPrefix(name, prefixes);
    checkCharacters(String(value));
    checkAttribute(name, String(value));
  }
}

/** Throws when a text holds characters that no drawing can hold, however they are written. */
export function checkCharacters(text: string): void {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
  if (/[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff\p{Cs}]/u.test(text)) {
    throw new RefusedEdit("The text holds characters that a drawing cannot hold.");
  }
}

function checkAttribute(name: string, value: string): void {
  if (/^(.*:)?(on|srcdoc$)/i.test(name)) throw new RefusedEdit(`A score may hold no scripts: "${name}".`);
  // Browsers pass over blanks and control characters in front of a link and within its scheme.
  if (/(^|;)javascript:/i.test(value.replace(/[\0-\x20]/g, ""))) {
    throw new RefusedEdit(`A score may hold no scripts: "${name}" is a "javascript:" link.`);
  }
}

function checkPrefix(name: string, prefixes: readonly string[]): void {
  const prefix = /^(.*):/.exec(name)?.[1];
  if (prefix && !prefixes.includes(prefix)) {
    throw new RefusedEdit(`The drawing does not know the prefix of "${name}".`);
  }
}

function declaredPrefixes(svg: string): string[] {
  for (const root of readTags(svg)) {
    const names = readAttributes(svg.slice(root.start, root.end)).map((attribute) => attribute.name);
    return ["xml", "xmlns", ...names.flatMap(declaredPrefix)];
  }
  return ["xml", "xmlns"];
}

function declaredPrefix(attribute: string): string[] {
  return attribute.startsWith("xmlns:") ? [attribute.slice(6)] : [];
}

function notWellFormed(markup: string, at: number): RefusedEdit {
  const near = markup.slice(at, at + 40).trim();
  return new RefusedEdit(near ? `The markup is not well formed at "${near}".` : "The markup ends too early.");
}
