import { expect, test } from "vitest";
import { makeEchoGuard } from "./echoGuard.ts";

test("an own jump comes back as an echo, twice where others have made it as well; the next one is followed", () => {
  const guard = makeEchoGuard(() => 0);
  guard.expectJump("500");
  expect(guard.isUp()).toBe(true);
  expect(guard.judgeJump("500")).toBe("own echo");
  expect(guard.isUp()).toBe(false);
  expect(guard.judgeJump("500", true)).toBe("own echo");
  expect(guard.judgeJump("900")).toBe("go there");
});

test("a drag's earlier positions do not pull it back", () => {
  const guard = makeEchoGuard(() => 0);
  for (const drag of ["100", "200", "300"]) guard.expectJump(drag);
  expect(guard.judgeJump("100")).toBe("own echo");
  expect(guard.judgeJump("300")).toBe("own echo");
  expect(guard.isUp()).toBe(false);
});

test("two performers jump at once: both end where the room ends", () => {
  const guard = makeEchoGuard(() => 0);
  guard.expectJump("100");
  expect(guard.judgeJump("900")).toBe("go there");
  expect(guard.judgeJump("100")).toBe("go there");
});

test("a lost answer holds nobody for longer than a second", () => {
  let now = 0;
  const guard = makeEchoGuard(() => now);
  guard.expectPlaying(true);
  guard.expectJump("100");
  now = 999;
  expect(guard.isUp()).toBe(true);
  now = 1000;
  expect(guard.isUp()).toBe(false);
});

test("a pause is not undone by a room that has yet to hear of it", () => {
  const guard = makeEchoGuard(() => 0);
  guard.expectPlaying(false);
  guard.onRoomPlaying(true);
  expect(guard.isUp()).toBe(true);
  guard.onRoomPlaying(false);
  expect(guard.isUp()).toBe(false);
});
