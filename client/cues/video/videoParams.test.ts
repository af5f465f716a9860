import { expect, test } from "vitest";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { readSteps, toRate } from "./steps.ts";
import { readVideoParams } from "./videoParams.ts";

test.each([
  ["in:5", [5, 5, 5]],
  ["in:[2, 9, 15]", [2, 9, 15, 2]],
  ["in:Pseq(3, 4, 1)", [3, 4, 0, 0]],
  ["in:rand(2, 4)", [3, 3]],
  ["in:[1, word, 2]", [1, 1, 2]],
  ["in:word", [7, 7]],
  ["loop:1", [7]],
])("%s", (parameter, values) => {
  const cue = parseCueToAST(`video(file:a, ${parameter})`);
  const steps = readSteps(cue?.type === "cueVideo" ? cue.params["in"] : null, 7, () => 0.5);
  let value = steps.first;
  const drawn = values.map((_, index) => {
    if (index > 0) value = steps.next(value);
    return value;
  });
  expect(drawn).toEqual(values);
});

test.each([
  [-2, 2],
  [0, 1],
  [100, 16],
  [0.01, 0.0625],
])("a speed of %d plays at %d", (speed, rate) => expect(toRate(speed)).toBe(rate));

test.each([
  ["file:a", { width: 320, height: 180, times: 1, isInGrains: false, opacity: 1, closeButton: "none" }],
  ["src:a, size:640x360, w:5, loop:0", { key: "a_none", width: 640, height: 360, times: Infinity }],
  ["file:a, size:500, h:90, opacity:0, seg:0.4", { width: 500, height: 90, opacity: 1, isInGrains: true }],
  ["file:a, size:FS, target:box, loop:3", { key: "a_box", isFullscreen: true, closeButton: "shy", times: 3 }],
  ["file:a, size:fs, closeBtn:0, fit:stretch", { closeButton: "none", fit: "fill" }],
])("%s", (text, params) => {
  const cue = parseCueToAST(`video(${text})`);
  expect(cue?.type === "cueVideo" && readVideoParams(cue)).toMatchObject(params);
});
