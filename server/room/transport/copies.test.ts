import { expect, test } from "vitest";
import type { AnyMessage } from "../../../common/messages.ts";
import type { Member } from "../people/company.ts";
import { type Announcement, isCopy, listenForCopies } from "./copies.ts";
import { freshTransport, playFrom } from "./transport.ts";

const score = { ...freshTransport, scoreWidth: 1000, duration: 100_000 };
const playing = playFrom(score, { playheadX: 100, elapsedTime: 0 }, 0);
const standing = { transport: score, isCountingDown: false };
const running = { transport: playing, isCountingDown: false };
const countingDown = { transport: score, isCountingDown: true };

const say = (from: string, at: number, message: AnyMessage): Announcement => ({ from, at, message });
const jump = (playheadX: number): AnyMessage => ({ type: "jump", playheadX });
const speed = (multiplier: number): AnyMessage => ({ type: "set_speed_multiplier", multiplier });
const pause = (duration: number): AnyMessage => ({
  type: "cue_pause",
  id: "p",
  duration,
  playheadX: 1,
  elapsedTime: 1,
});
const play: AnyMessage = { type: "play", playheadX: 110 };

test.each<[string, boolean, Announcement, Announcement | undefined, typeof standing]>([
  ["the first word", false, say("b", 500, jump(5)), undefined, standing],
  ["another page's, a moment later", true, say("b", 999, jump(15)), say("a", 0, jump(5)), standing],
  ["a second later", false, say("b", 1000, jump(5)), say("a", 0, jump(5)), standing],
  ["the same page's own", false, say("a", 10, jump(5)), say("a", 0, jump(5)), standing],
  ["a jump to another place", false, say("b", 10, jump(16)), say("a", 0, jump(5)), standing],
  ["the same rate", true, say("b", 10, speed(2)), say("a", 0, speed(2)), standing],
  ["another rate", false, say("b", 10, speed(3)), say("a", 0, speed(2)), standing],
  ["a play near the room, much later", true, say("b", 1000, play), say("a", 0, play), running],
  ["a play far from the room", false, say("b", 9000, play), say("a", 0, play), running],
  ["a play of a room that stands", false, say("b", 10, play), say("a", 0, play), standing],
  [
    "a pause while one counts down, whoever sends it",
    true,
    say("a", 9000, pause(5)),
    undefined,
    countingDown,
  ],
  ["the same pause, just after it ended", true, say("b", 600, pause(500)), say("a", 0, pause(500)), standing],
  ["the next pause cue", false, say("b", 600, pause(900)), say("a", 0, pause(500)), standing],
])("%s: is it a copy? %s", (_, expected, said, last, room) => {
  expect(isCopy(said, last, room)).toBe(expected);
});

test("a text that a network has held up for seconds is no new one, whatever was said since", () => {
  const [prompt, heldUp] = [{}, {}] as [Member, Member];
  const isNews = listenForCopies(() => standing);
  const now = performance.now();
  const text = (cueId: string, ago: number): AnyMessage => ({ type: "cueText", cueId, at: now - ago });
  expect(isNews(text("a", 5000), prompt)).toBe(true);
  expect(isNews(text("b", 100), prompt)).toBe(true);
  expect(isNews(text("a", 4990), heldUp)).toBe(false);
  expect(isNews(text("c", 4500), heldUp)).toBe(true);
});
