import { expect, test } from "vitest";
import { breakLines, type LabelText } from "./label.ts";

test.each<[LabelText, string[]]>([
  ["", []],
  ["amp:0.5 | pan:1", ["amp:0.5 | ", "pan:1"]],
  ["averylongname.wav", ["averylongn", "ame.wav"]],
  ["a averylongname", ["a ", "averylongn", "ame"]],
  [
    ["rand(", { marked: "440" }, ") | 1"],
    ["rand(440) ", "| 1"],
  ],
])("%j has these lines of ten letters", (text, lines) => {
  expect(breakLines(text, 10).map((runs) => runs.map((run) => run.text).join(""))).toEqual(lines);
});
