import { expect, test } from "vitest";
import { decodeDrawing } from "./drawingText.ts";

const drawing = (encoding: string, cue = "") =>
  `<?xml version="1.0" encoding="${encoding}"?><svg id="Flöte"${cue}/>`;
const wide = (text: string) => Buffer.from(`\uFEFF${text}`, "utf16le");

test.each([
  ["UTF-8", (text: string) => Buffer.from(`\uFEFF${text}`), "♪"],
  ["iso-8859-1", (text: string) => Buffer.from(text, "latin1"), "&#9834;"],
  ["UTF-16", wide, "♪"],
  ["utf-16", (text: string) => wide(text).swap16(), "♪"],
  ["Latin-1", (text: string) => Buffer.from(`\uFEFF${text}`), "♪"],
])("a drawing in %s is written back in it, with every letter", (encoding, bytesOf, note) => {
  const { text, encode } = decodeDrawing(new Uint8Array(bytesOf(drawing(encoding))), "score.svg");
  expect(text.replace("\uFEFF", "")).toBe(drawing(encoding));
  expect(Buffer.from(encode(text.replace("/>", ` title="ü ♪"/>`)))).toEqual(
    bytesOf(drawing(encoding, ` title="ü ${note}"`)),
  );
});

test.each([
  ["letters of another encoding", Buffer.from(drawing("UTF-8"), "latin1")],
  [
    "an encoding that cannot be written",
    Buffer.from('<?xml version="1.0" encoding="Shift_JIS"?><svg id="\x93\xfa"/>', "latin1"),
  ],
  ["a compressed drawing", Buffer.from([0x1f, 0x8b, 8, 0, 0, 0])],
])("%s leave the file alone", (_, bytes) => {
  expect(() => decodeDrawing(new Uint8Array(bytes), "score.svg")).toThrow("score.svg is not saved as UTF-8");
});
