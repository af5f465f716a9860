import { expect, test } from "vitest";
import { splitParameters, withParameter } from "./cueParameters.ts";

test("commas within brackets and quotes part nothing", () => {
  expect(splitParameters(`A4, Prand(C5, [E5, G5]), "a, b)", {a:1, b:2}`)).toEqual([
    "A4",
    "Prand(C5, [E5, G5])",
    '"a, b)"',
    "{a:1, b:2}",
  ]);
});

test.each([
  ["audio(src:bell)", "7", "audio(src:bell, uid:7)"],
  ["audio()", "7", "audio(uid:7)"],
  ['audio(uid:"a, b", src:"uid:x)")', "7", 'audio(uid:7, src:"uid:x)")'],
  ["audio(src:bell, uid:7, amp:1)", null, "audio(src:bell, amp:1)"],
  ["audio", "7", "audio"],
])("%s gets the name %s", (cue, value, written) => {
  expect(withParameter(cue, "uid", value)).toBe(written);
});
