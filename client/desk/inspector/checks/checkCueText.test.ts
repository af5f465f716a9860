import { expect, test } from "vitest";
import { checkCueText } from "./checkCueText.ts";

test.each([
  ["synth(freq:440, dur:0,25)", "decimals have a point: 0.25 at 21"],
  ["rotate(1) speed(0,5)", "decimals have a point: 0.5 at 17"],
  ["rotate(0,90,180, dur:2)", "several values stand in brackets: [0, 90, 180] at 8"],
  ["scale(1,5)", "several values stand in brackets: [1, 5]; decimals have a point: 1.5 at 7"],
  ["color(red, blue)", "several values stand in brackets: [red, blue] at 14"],
  ["synth(freq:[440,220], dur:1)", undefined],
  ["drag(uid:puck) osc(addr:bell, click:1)", undefined],
  ["osc(addr:bell) drag(uid:puck", "a parenthesis is not closed at 27"],
  [
    "synth(freq:Pseq(220, 330, 440), dur:1)",
    "The last number of a pattern says how often it is played: 440 is never heard. Write Pseq(220, 330, 440, inf) at 26",
  ],
  ["synth(freq:Pseq(220, 330, 440, 4), amp:Pseq([0.1, 0.2], 2), dur:1)", undefined],
])("%s: %s", (text, complaint) => {
  const [first] = checkCueText(text);
  expect(first && `${first.text} at ${first.at}`).toBe(complaint);
});
