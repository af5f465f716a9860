import type { Change } from "./drawing.ts";
import { signOf } from "./idsInMarkup.ts";

const SIGNS: Readonly<Record<string, string>> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" };

/** One sign of a text as it is written, or a comment or a mark of `CDATA`, which are not read. */
const WRITTEN = /<!--.*?-->|<!\[CDATA\[|\]\]>|&(?:#(\d+)|#x([\da-f]+)|(\w+));|./gis;

/** Has a text of a drawing's file looked through as it is read, entities decoded, and answers the changes for the text as it is written. */
export function changeWritten(written: string, changesIn: (read: string) => readonly Change[]): Change[] {
  let read = "";
  const places: { readonly start: number; readonly end: number }[] = [];
  for (const { 0: piece, 1: code, 2: hexCode, 3: name, index: start } of written.matchAll(WRITTEN)) {
    let signs = piece.length === 1 ? piece : "";
    if (code) signs = signOf(Number(code));
    if (hexCode) signs = signOf(Number.parseInt(hexCode, 16));
    // What a drawing's own entities stand for is not written here.
    if (name) signs = SIGNS[name] ?? "\ufffc";
    read += signs;
    for (const _ of signs.split("")) places.push({ start, end: start + piece.length });
  }
  return changesIn(read).map((change) => {
    const { start, end, text } = withoutSame(read, change);
    const from = start < end ? places[start]!.start : (places[start - 1]?.end ?? 0);
    return { start: from, end: start < end ? places[end - 1]!.end : from, text };
  });
}

/** Half of a sign that takes two places, and may be written as one entity. */
const HALF = /[\ud800-\udfff]/;

/** Leaves out of a change what is there already, so that this stays as it is written. */
function withoutSame(read: string, { start, end, text }: Change): Change {
  const shorter = Math.min(end - start, text.length);
  const isSame = (one: string | undefined, other: string | undefined) =>
    one === other && !HALF.test(one ?? "");
  let before = 0;
  while (before < shorter && isSame(read[start + before], text[before])) before++;
  let after = 0;
  while (after < shorter - before && isSame(read.at(end - 1 - after), text.at(-1 - after))) after++;
  return { start: start + before, end: end - after, text: text.slice(before, text.length - after) };
}
