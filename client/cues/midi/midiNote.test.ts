import { expect, test } from "vitest";
import type { CueOf } from "../../parser/ast.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { sampleLook } from "../../score/visualSample.ts";
import { readNote } from "./midiNote.ts";

const frame = { left: 0, top: 0, width: 800, height: 400 };
/** The middle of the element stands at this share of the window's height, from above. */
const lookAt = (down: number, height = 100) =>
  sampleLook(
    {
      box: { left: 395, top: down * 400 - height / 2, width: 10, height },
      transform: "",
      opacity: 1,
      fill: "none",
    },
    frame,
  );

test.each([
  ["midi()", 0.5, { ch: 1, note: 60, vel: 80, gate: 1 }],
  ["midi()", 0, { note: 84 }],
  ["midi()", -1, { note: 84 }],
  ["midi(lo:48)", 1, { note: 48 }],
  ["midi(pitch:y-48-96)", 0.75, { note: 60 }],
  ["midi(note:61, pitch:y, vel:200)", 0, { note: 61, vel: 127 }],
  ["midi(pitch:62.4, vel:size)", 0, { note: 62, vel: 64 }],
  ["midi(vel:0, ch:20)", 0.5, { ch: 16, note: 60, vel: 0, gate: 0 }],
  ["midi(gate:0, channel:0)", 0.5, { ch: 1, note: 60, vel: 0, gate: 0 }],
])("%s at %f", (text, down, expected) => {
  const { args } = parseCueToAST(text) as CueOf<"cueMidi">;
  expect(readNote(args, lookAt(down))).toMatchObject(expected);
});
