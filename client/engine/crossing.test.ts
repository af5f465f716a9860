import { expect, test } from "vitest";
import { parseCueToAST } from "../parser/parseCue.ts";
import {
  crossesBack,
  crossesForward,
  crossingRuleOf,
  isInside,
  meetingOf,
  reverseEdgeOf,
  unwindsWithPlayhead,
} from "./crossing.ts";

const at = (leading: number, width = 20) => ({ leading, trailing: leading + width });

test.each([
  ["reached", 3, -1, true],
  ["met exactly", 3, 0, true],
  ["not yet there", 3, 1, false],
  ["stood upon at first sight", 0, -2, false],
  ["gone back over", -3, 4, false],
])("an element %s", (_, before, now, fires) => {
  expect(crossesForward(at(before), at(now))).toBe(fires);
});

test("backward play meets the trailing edge first", () => {
  expect(crossesBack(at(-30), at(-10), "trailing")).toBe(true);
  expect(crossesBack(at(-30), at(-10), "leading")).toBe(false);
  expect(crossesBack(at(-10), at(2), "leading")).toBe(true);
  expect([at(1), at(0), at(-20), at(-21)].map(isInside)).toEqual([false, true, true, false]);
});

test.each([
  ["comes in from before", false, 3, -4, { kind: "enter", ago: 4 }],
  ["comes in from behind", false, -23, -12, { kind: "enter", ago: 8 }],
  ["passes at once", false, 3, -50, { kind: "enter", ago: 50 }],
  ["stays inside", true, -3, -15, null],
  ["leaves it behind", true, -3, -25, { kind: "leave", ago: 5 }],
  ["goes back before it", true, -3, 2, { kind: "leave", ago: 2 }],
] as const)("the playhead %s", (_, inside, before, now, meeting) => {
  expect(meetingOf({ rule: "region", reverseEdge: undefined, inside }, at(before), at(now))).toEqual(meeting);
});

test.each([
  ["osc(addr:a, pitch:y)", "region", undefined, false],
  ["audio(src:bell.wav)", "region", undefined, false],
  ["rotate(dur:2)", "edge", undefined, true],
  ["rotate(dur:2, trig:auto)", "none", undefined, false],
  ["rotate(dur:2, click:1)", "none", undefined, false],
  ["image(path:plates, trig:auto)", "edge", undefined, true],
  ["ui('#bar', visible:false, trig:auto)", "edge", undefined, false],
  ["video(src:a.mp4, trig:click)", "none", undefined, false],
  ["stop(click:1)", "none", undefined, false],
  ["nav(jump@A, drag-click:1)", "none", undefined, false],
  ["text(value:hello, revtrig:1)", "edge", "trailing", false],
  ["speed(value:2, revtrig:2)", "edge", "leading", false],
])("%s", (text, rule, reverse, unwinds) => {
  const cue = parseCueToAST(text)!;
  expect([crossingRuleOf(cue), reverseEdgeOf(cue), unwindsWithPlayhead(cue)]).toEqual([
    rule,
    reverse,
    unwinds,
  ]);
});
