import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { rehearse } from "../roomForTests.ts";

let room: ReturnType<typeof rehearse>;
beforeEach(() => {
  vi.useFakeTimers();
  room = rehearse();
});
afterEach(() => {
  room.close();
  vi.useRealTimers();
});

function enter(project = "Tide") {
  const page = room.enter();
  page.say("reset_project_state", { project });
  return page;
}

const pattern = { type: "Literal", value: { page: "a", dur: 5 } };
const open = (at: number) => ({ kind: "page", pattern, sched: { seed: 1, at } });

test("the earliest schedule of the same pages counts, until they are over or the room has left them", () => {
  const [ada, ben, visitor] = [enter(), enter(), enter("Reef")];
  const ask = () => {
    ben.say("room_pages_request", { project: "Tide" });
    const [{ page, skips } = {}] = ben.hears("room_pages");
    return page && [page.sched?.at, skips?.length];
  };
  expect(ask()).toBe(undefined);
  ada.say("view_nav", open(20));
  ada.say("view_nav", { kind: "skip", turn: 0, at: 25, sched: open(20).sched });
  expect(ask()).toEqual([20, 1]);

  // Ben's playhead is a little late, Ada's has just been told of an earlier one.
  ben.say("view_nav", open(30));
  expect(ben.hears("room_pages")[0]?.page?.sched?.at).toBe(20);
  ada.say("view_nav", open(10));
  expect(ben.hears("view_nav").map(({ sched }) => sched?.at)).toEqual([20, 20, 10]);

  ada.say("view_nav", { kind: "over", sched: open(10).sched });
  ada.say("view_nav", open(6000));
  expect(ask()).toEqual([6000, 0]);
  visitor.say("view_nav", { kind: "return" });
  expect(ask()).toEqual([6000, 0]);
  vi.advanceTimersByTime(9000);
  ada.say("view_nav", { kind: "return" });
  expect(ask()).toBe(null);
  expect(visitor.hears("view_nav")).toEqual([]);
});

test("pages that somebody has opened before another one went elsewhere in the score come too late, those behind the new place never", () => {
  const [ada, ben] = [enter(), enter()];
  const passage = { way: "bens", count: 0 };
  ben.say("jump", { playheadX: 500, elapsedTime: 5000, passage });
  ada.say("view_nav", { ...open(0), passage: { way: "before", count: 0 } });
  expect(ben.hears("view_nav")).toEqual([]);
  expect(ada.hears("room_pages")).toMatchObject([{ page: null }]);

  // The jump has taken longer to the server than the music from the mark to the page.
  const event = { ...passage, cue: "intro" };
  ben.say("view_nav", { ...open(-10), passage, event });
  expect(ada.hears("view_nav")).toHaveLength(1);
  ben.say("view_nav", { kind: "return", passage });
  ada.say("view_nav", { ...open(900), passage, event });
  expect(ben.hears("view_nav")).toEqual([]);
  expect(ada.hears("room_pages")).toMatchObject([{ page: null }]);
});
