/*
 * Runs cue texts through the parser and drawHit, and compares the speeds of four hits in a row
 * with a table.
 */
import { expect, test } from "vitest";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { drawHit } from "./drawHit.ts";

/** Speeds of four hits, drawn with numbers that are 0, 0.5, 0.75, 0 and so on. */
test.each([
  ["speed:2", [2, 2, 2, 2]],
  ["speed:2, reverse:true", [-2, -2, -2, -2]],
  ["speed:-2, reverse:true", [-2, -2, -2, -2]],
  ["pitch:2, bidirectional:true", [2, -2, 2, -2]],
  ["speed:0, bidirectional:true", [0.01, -0.01, 0.01, -0.01]],
  ["speed:Pseq(1,-3,1)", [1, -3, 1, -3]],
  ["speed:Pseq(1,-3,1), reverse:true", [-1, -3, -1, -3]],
  ["speed:Pseq(1,-3,1), bidirectional:true", [1, -3, 1, -3]],
  ["pitchMode:pattern, pitchPattern:Pseq, pitchValues:[1,2,4]", [1, 2, 4, 1]],
  ["pitchMode:range", [0.8, 1, 1.1, 0.8]],
  ["pitchMode:range, pitchMin:-0.5, pitchMax:1, reverse:true", [-0.5, -0.25, -0.625, -0.5]],
  ["pitchMode:range, bidirectional:true", [0.8, -1.1, 1, 0.8]],
  ["speedRandom:0.5", [0.5, 1, 1.25, 0.5]],
  ["speed:-1, speedRandom:0.5", [-0.5, -1, -1.25, -0.5]],
  ["speedRandom:3, reverse:1", [-0.01, -2.005, -3.0025, -0.01]],
  ["speedRandom:0.2, bidirectional:true", [-0.2, 0.01, 0.1, -0.2]],
])("hits of a pool with %s", (written, speeds) => {
  // The written text also serves as uid below, so each row begins its own pattern and its own
  // turning back and forth.
  const cue = parseCueToAST(`audioPool(path:drops, ${written})`);
  if (cue?.type !== "cueAudioPool") throw new Error(`Not read: ${written}`);
  let drawn = 0;
  // A hit may take several numbers: with range and bidirectional, the second takes 0.75 for a
  // speed of 1.1 and then 0 for the sign, which gives -1.1.
  const random = () => [0, 0.5, 0.75][drawn++ % 3]!;
  const hits = speeds.map(() => drawHit(cue, written, random).speed);
  expect(hits.map((speed) => Number(speed.toFixed(4)))).toEqual(speeds);
});
