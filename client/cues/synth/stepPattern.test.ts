/*
 * Checks the steps that a synth's written parameters unfold into. The table parses each text,
 * pulls steps from a new pattern and compares one property of them. The last test keeps one
 * pattern and reads parameters into it again, to see when its position survives.
 */
import { expect, test } from "vitest";
import { readSynth } from "./readForTests.ts";
import { type Step, StepPattern } from "./stepPattern.ts";

/** What the first steps give, "end" where there is none. */
function steps(text: string, count: number, name: keyof Step): unknown[] {
  // A new pattern for each case, since every call of next moves it on.
  const pattern = new StepPattern(readSynth(text));
  return Array.from({ length: count }, () => {
    const step = pattern.next();
    return step ? step[name] : "end";
  });
}

// A list directly under freq is played one pitch after the other, while a list inside Pseq is a
// chord in one step. A length of 0 falls back to 1, and -1 is raised to 0.02.
test.each<[string, keyof Step, unknown[]]>([
  ["freq:Pseq(~A4, 220, 1)", "pitch", [440, 220, 440]],
  ["freq:Pseq(~A4, r, [220, 330], 1)", "pitch", [440, "rest", [220, 330], 440]],
  ["freq:[220, 330]", "pitch", [220, 330, 220]],
  ["freq:Pseq(220, 330, 0), dur:1", "pitch", [undefined]],
  ["freq:440, envPerStep:1", "pitch", [undefined, undefined]],
  ["amp:Pseq(0.05, 0.1, 1)", "level", [0.05, 0.1, undefined]],
  ["filter:{freq:Pseq(200, 800, 1)}", "cutoff", [200, 800, undefined]],
  ["dur:Pseq(0.5, 0, -1, inf)", "length", [0.5, 1, 0.02, 0.5]],
  ["dur:Pseq(1, 2, 0)", "length", ["end"]],
  ["freq:Pseq(1, 2, inf), dur:0", "length", [1]],
  ["freq:Pseq(1, 2, inf), dur:rand(3, 4)", "length", [1]],
  ["pattern:Pseq(synth(freq:100, dur:2), synth(freq:200), 1)", "length", [2, 1, 2]],
  [
    "pattern:Pseq(synth(freq:Pseq(100, 200, 2), dur:0.25), synth(freq:300), inf)",
    "pitch",
    [100, 200, 100, 200, 300, 100],
  ],
  [
    "pattern:Pseq(synth(pattern:Pseq(synth(freq:100), 2)), synth(freq:200), inf)",
    "pitch",
    [100, 100, 200, 100],
  ],
  ["pattern:Pseq(1, 2, inf), freq:Pseq(100, 200, inf)", "pitch", [100, 200, 100]],
  ["pattern:Pseq(synth(freq:Pseq(100, 200, 0)), inf)", "pitch", ["end"]],
])("synth(%s) steps its %s through %j", (text, name, values) => {
  expect(steps(text, values.length, name)).toEqual(values);
});

test("a cue that is fired again goes on in its pattern, and one that is written anew begins", () => {
  const params = readSynth("freq:Pseq(100, 200, 300, inf)");
  const pattern = new StepPattern(params);
  pattern.next();
  // The copy holds the very same freq value, so the place is kept and 200 follows. The text parsed
  // afresh below yields new objects and starts at 100, though its freq reads the same.
  pattern.read({ ...params, amp: 0.1 });
  expect(pattern.next()?.pitch).toBe(200);
  pattern.read(readSynth("freq:Pseq(100, 200, 300, inf), amp:0.2"));
  expect(pattern.next()?.pitch).toBe(100);
  pattern.read({ freq: 440 });
  expect(pattern.hasSteps).toBe(false);
});
