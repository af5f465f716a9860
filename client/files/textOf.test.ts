/*
 * Feeds `textOf` the same small drawing as differently encoded bytes and expects the same text
 * back, even where the declared encoding is wrong or unknown.
 */
import { expect, test } from "vitest";
import { textOf } from "./textOf.ts";

const drawing = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?><svg id="Flöte"/>`;
const latin = (text: string) => Buffer.from(text, "latin1");
/**
 * Little-endian, so the mark becomes the bytes FF FE; `swap16()` turns them into FE FF.
 */
const wide = (text: string) => Buffer.from(`\uFEFF${text}`, "utf16le");

test.each([
  ["as most write it", Buffer.from(drawing("UTF-8")), "UTF-8"],
  ["with a byte-order mark", Buffer.from(`\uFEFF${drawing("utf-8")}`), "utf-8"],
  ["in Latin letters", latin(drawing("iso-8859-1")), "iso-8859-1"],
  ["two bytes a letter", wide(drawing("UTF-16")), "UTF-16"],
  ["two bytes a letter, the larger first", wide(drawing("UTF-16")).swap16(), "UTF-16"],
  ["saved anew under its old name", Buffer.from(drawing("UTF-16")), "UTF-16"],
  ["with a name that nobody knows", Buffer.from(drawing("MacRoman-8")), "MacRoman-8"],
])("a drawing is read %s", async (_, bytes, encoding) => {
  // The expected text has no byte-order mark, as `TextDecoder` drops it.
  expect(await textOf(new Blob([new Uint8Array(bytes)]))).toBe(drawing(encoding));
});
