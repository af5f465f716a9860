import { expect, test } from "vitest";
import { playNotes } from "./notePlayer.ts";

test("notes reach the wire in range, and those that still sound end with the server", () => {
  const wire: number[][] = [];
  const notes = playNotes({ send: (bytes) => void wire.push(bytes) });
  notes.play({ ch: 1, note: 60.4, vel: 300, gate: 1 });
  notes.play({ ch: 16, note: -3, vel: 90, gate: 1 });
  notes.play({ ch: 1, note: 60, vel: 0, gate: 0 });
  expect(wire.splice(0)).toEqual([
    [0x90, 60, 127],
    [0x9f, 0, 90],
    [0x80, 60, 0],
  ]);
  notes.silence();
  notes.silence();
  expect(wire).toEqual([[0x8f, 0, 0]]);
});
