import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { rehearse } from "./rehearsal.ts";

let room: ReturnType<typeof rehearse>;
type Page = ReturnType<typeof room.enter>;

/** 100 ms of score time for one unit. */
const tide = { project: "Tide", scoreWidth: 1000, renderedWidth: 4000, duration: 100_000 };

beforeEach(() => {
  vi.useFakeTimers();
  room = rehearse();
});

afterEach(() => {
  room.close();
  vi.useRealTimers();
});

function enterWith(score: typeof tide & { reversed?: boolean }): Page {
  const page = room.enter();
  page.say("score_meta", score);
  return page;
}

/** What the room says of itself next. */
function state(page: Page) {
  page.hears("sync");
  vi.advanceTimersByTime(250);
  return page.hears("sync").at(-1)?.state;
}

describe("the shared transport", () => {
  test("one plays, both follow; the pause freezes both at the server's own position", () => {
    const [ada, ben] = [enterWith(tide), enterWith(tide)];
    ada.say("play", { playheadX: 100, elapsedTime: 10_000, speed: 2 });
    expect(ben.hears("set_speed_multiplier")).toEqual([{ type: "set_speed_multiplier", multiplier: 2 }]);
    expect(state(ben)).toMatchObject({
      isPlaying: true,
      playheadX: 105,
      elapsedTime: 10_500,
      project: "Tide",
    });
    vi.advanceTimersByTime(750);
    ada.say("pause", { playheadX: 7, elapsedTime: 7 });
    const frozen = { type: "pause", playheadX: 120, elapsedTime: 12_000 };
    expect([ada.hears("pause"), ben.hears("pause")]).toEqual([[frozen], [frozen]]);
    expect(state(ben)).toMatchObject({ isPlaying: false, playheadX: 120, startTimestamp: null });
  });

  test("a reversed score pauses where it stands on the drawing", () => {
    const ada = enterWith({ ...tide, reversed: true });
    ada.say("play", { playheadX: 900, elapsedTime: 0 });
    vi.advanceTimersByTime(1000);
    ada.say("pause", {});
    expect(ada.hears("pause")).toMatchObject([{ playheadX: expect.closeTo(890) }]);
  });
});
