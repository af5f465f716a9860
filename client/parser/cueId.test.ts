import { expect, test } from "vitest";
import { cuesIn, splitCueId, writtenUid } from "./cueId.ts";

test.each<[unknown, string[]]>([
  ["rotate(90) scale(2)", ["rotate(90)", "scale(2)"]],
  ["text(msg:'a) b')fade(dur:rand(1, 2))", ["text(msg:'a) b')", "fade(dur:rand(1, 2))"]],
  ["a(1), b(2)", ["a(1)", ", b(2)"]],
  ["ui(uid:foo)-2", ["ui(uid:foo)", "-2"]],
  ["a(1)) b(2) c(3)", ["a(1)", ") b(2) c(3)"]],
  ['text(msg:"it\'s") stop', ['text(msg:"it\'s")', "stop"]],
  ["  ", []],
  [undefined, []],
])("%j holds the cues %j", (id, cues) => {
  expect(splitCueId(id)).toEqual(cues);
});

test("commas between cues and the number of a copy belong to none of them", () => {
  expect(cuesIn("a(1), b(2);\n c(3)-2")).toEqual(["a(1)", "b(2)", "c(3)"]);
});

test.each([
  ["o2p(path:river, uid:boat)", "boat"],
  ["ui(uid:'clouds', action:toggle)", "clouds"],
  ["o2p(path:river, onToggle:'ui(uid:clouds, action:toggle)', uid:boat)", "boat"],
  ["o2p(path:river, onToggle:'ui(uid:clouds, action:toggle)')", null],
  ["o2p(path:river, next:ui(uid:panel, visible:0))", null],
  ["trans(dur:rand(1, 2), uid:goal)", "goal"],
])("%s names its shape %s", (cue, uid) => {
  expect(writtenUid(cue)).toBe(uid);
});
