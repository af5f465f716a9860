import { expect, test } from "vitest";
import type { CueOf } from "../../parser/ast.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { readPad } from "./padSettings.ts";

const read = (parameters: string) => {
  const { args } = parseCueToAST(`controlXY(${parameters})`) as CueOf<"cueControlXY">;
  return readPad(lastOfEach(args), "box");
};

test.each([
  ["handle:[a, b]", ["a", "b"]],
  ["touchpt:a", ["a"]],
  ["touchpt:[a, b], handle:r", ["a r shared continuous 360", "b r shared continuous 360"]],
  ["touchpt:[a, b], handle:[r], hmode:[limited]", ["a r own limited 270", "b"]],
  ['touchpt:[a, b], handle:["", r], hmode:limited, rotRange:90', ["a", "b r own limited 90"]],
])("%s", (parameters, expected) => {
  const handles = read(parameters).handles.map(({ id, knob }) =>
    knob ? `${id} ${knob.id} ${knob.isShared ? "shared" : "own"} ${knob.mode} ${knob.range}` : id,
  );
  expect(handles).toEqual(expected);
});

test.each([
  [
    "touchpt:a",
    { uid: "box", bounds: null, oscInterval: 30, oscAddr: "controlXY/box", launcher: { slots: 8, banks: 3 } },
  ],
  [
    "uid:pad, bounds:frame, osc:0, launcher:4, banks:1",
    { uid: "pad", bounds: "frame", oscInterval: 0, launcher: { slots: 4, banks: 1 } },
  ],
  [
    "osc:false, oscAddr:/mix/1, launcher:false, label:true",
    { oscInterval: null, oscAddr: "/mix/1", launcher: null, hasLabels: true },
  ],
])("%s sets the rest", (parameters, expected) => {
  expect(read(parameters)).toMatchObject(expected);
});
