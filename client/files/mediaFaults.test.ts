/*
 * Gives faultOf the first bytes of files, along with a device that refuses Ogg and WebM.
 */
import { expect, test } from "vitest";
import { faultOf } from "./mediaFaults.ts";

/** As on an older iPad. */
const plays = (type: string) => (["audio/ogg", "video/webm"].includes(type) ? "" : "maybe");

test.each([
  ["OggS\0\x02", "foreign"],
  ["\x1a\x45\xdf\xa3\x9f", "foreign"],
  ["fLaC\0\0", "unsure"],
  ["\0\0\0\x20ftypM4A ", "unsure"],
  ["RIFF\x24\0\0\0WAVEfmt ", "damaged"],
  ["Dear all, the sound", "damaged"],
  ["", "damaged"],
])("a file that begins with %j and is refused is %s", async (head, fault) => {
  // One character makes one byte: "\xdf" becomes 223, where UTF-8 would make two bytes of it and
  // miss the mark.
  const bytes = Uint8Array.from(head, (letter) => letter.charCodeAt(0));
  expect(await faultOf(new Blob([bytes]), plays)).toBe(fault);
});
