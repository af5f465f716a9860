/*
 * Runs the pin rules on made-up views, without a drawing or a clock. One element, drawn from 480
 * to 520, serves all cases, so its middle at 500 is also the centre of the mirror 1000 - x. The
 * scenarios feed the state from one position into the next, while the later tests start from a
 * chosen state and check a single transition.
 */
import { expect, test } from "vitest";
import { movePin, type PinRule, type PinState, type PinView, releasedState, WAITING } from "./pinRules.ts";

/** An element drawn from 480 to 520, in a window that shows 200 units with the playhead in the middle. */
const PIN: PinRule = {
  home: { start: 480, end: 520 },
  edge: "playhead",
  engage: "middle",
  glideMs: 0,
  durationMs: Number.POSITIVE_INFINITY,
};

/**
 * With a pace of 0, a hold counts from 0 ms at the position that first meets the pin, however far
 * past it the playhead is. Only the stall test sets a pace.
 */
function viewAt(playheadX: number, view: Partial<PinView> = {}): PinView {
  const window = { start: playheadX - 100, end: playheadX + 100 };
  return { playheadX, window, reversed: false, isPlaying: true, stepMs: 100, pace: 0, margin: 5, ...view };
}

/** Plays through these positions, 100 ms apart, and tells where the element's middle stood at each. */
function follow(pin: Partial<PinRule>, positions: number[], view: Partial<PinView> = {}) {
  let state: PinState = WAITING;
  return positions.map((x) => {
    state = movePin({ ...PIN, ...pin }, state, viewAt(x, view));
    return `${state.phase} ${Number((500 + state.shift).toFixed(1))}`;
  });
}

// In the glide case the resting middle is the playhead - 100 + 5 + 20, thus 75 behind it. At 510
// half of the 200 ms is over, which eases to 0.5 and gives 510 - 37.5 = 472.5.
test.each<[string, Partial<PinRule>, number[], string[]]>([
  [
    "it waits for the playhead and rides on it",
    {},
    [490, 510, 600],
    ["waiting 500", "pinned 510", "pinned 600"],
  ],
  [
    "by its last end, without a leap",
    { engage: "trailing" },
    [510, 520, 530],
    ["waiting 500", "pinned 500", "pinned 510"],
  ],
  [
    "for its time, then on with the score and home out of sight",
    { durationMs: 200 },
    [510, 520, 530, 540, 680],
    ["pinned 510", "pinned 520", "drifting 530", "drifting 530", "released 500"],
  ],
  [
    "it glides to the edge and rests wholly in view",
    { edge: "start", glideMs: 200 },
    [500, 510, 520, 530],
    ["pinned 500", "pinned 472.5", "pinned 445", "pinned 455"],
  ],
  [
    "it is held where it arrives",
    { edge: "left", engage: "edge" },
    [510, 570, 575, 600],
    ["waiting 500", "waiting 500", "pinned 500", "pinned 525"],
  ],
  [
    "back before the hold, it is as drawn, and held again the next time",
    { durationMs: 100 },
    [510, 520, 490, 510],
    ["pinned 510", "drifting 520", "waiting 500", "pinned 510"],
  ],
])("a held element: %s", (_, pin, positions, seen) => {
  expect(follow(pin, positions)).toEqual(seen);
  // A score that is read from right to left is the same in a mirror.
  const edge = pin.edge === "left" ? "right" : (pin.edge ?? "playhead");
  // "start" turns with the reading direction by itself, so only "left" has to be swapped by hand.
  const mirrored = follow(
    { ...pin, edge },
    positions.map((x) => 1000 - x),
    { reversed: true },
  );
  expect(mirrored).toEqual(
    seen.map((moment) => moment.replace(/[\d.]+/, (middle) => String(1000 - Number(middle)))),
  );
});

test("after a stall it has been met, and let go, where the playhead was then", () => {
  const late = { stepMs: 900, pace: 0.1 };
  // The playhead is 60 units past the middle, at 0.1 a ms: met 600 ms ago, within the step of 900.
  const met = movePin({ ...PIN, durationMs: 1000 }, WAITING, viewAt(560, late));
  expect(met).toEqual({ phase: "pinned", heldMs: 600, shift: 60 });
  // 600 + 900 ms is 500 too many, so the hold ends where the playhead was 50 units earlier, at
  // 600.
  expect(movePin({ ...PIN, durationMs: 1000 }, met, viewAt(650, late))).toMatchObject({
    phase: "drifting",
    shift: 100,
  });
});

test("a score that stands holds nothing new and uses up no time", () => {
  const standing = { isPlaying: false, stepMs: 0 };
  expect(movePin(PIN, WAITING, viewAt(600, standing))).toBe(WAITING);
  const held = movePin(PIN, WAITING, viewAt(600));
  // The element still follows the playhead from 600 to 650; only its time stands still.
  expect(movePin({ ...PIN, durationMs: 100 }, held, viewAt(650, standing))).toMatchObject({
    phase: "pinned",
    heldMs: 0,
    shift: 150,
  });
});

test.each<[string, PinState, number, PinState["phase"]]>([
  ["a held pin scrolls on from where it is", { phase: "pinned", heldMs: 50, shift: 30 }, 530, "drifting"],
  ["one that never moved is home already", { phase: "pinned", heldMs: 0, shift: 0 }, 500, "released"],
  ["one that the playhead has not met is skipped", WAITING, 400, "skipped"],
  ["a jump past the pin and its release skips nothing", WAITING, 900, "released"],
])("let go: %s", (_, state, playheadX, phase) => {
  const after = releasedState(PIN, state, viewAt(playheadX));
  expect(after.phase).toBe(phase);
  // Going back before the pin re-arms it, unless it was skipped: that state stays until something
  // outside movePin replaces it.
  const isArmed = movePin(PIN, after, viewAt(100)).phase === "waiting";
  expect(isArmed).toBe(phase !== "skipped");
});
