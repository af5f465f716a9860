/*
 * Checks that a decimal comma is told at the comma's own index, and that commas within brackets
 * pass without complaint.
 */
import { expect, test } from "vitest";
import { checkCueText } from "./checkCueText.ts";

test.each([
  ["synth(freq:440, dur:0,25)", "decimals have a point: 0.25 at 21"],
  ["rotate(1) speed(0,5)", "decimals have a point: 0.5 at 17"],
  ["synth(freq:[440,220], dur:1)", undefined],
])("%s: %s", (text, complaint) => {
  const [first] = checkCueText(text);
  expect(first && `${first.text} at ${first.at}`).toBe(complaint);
});
