import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import { hearInTurns, openTurn } from "./hearInTurns.ts";

test("a device with many pages takes no more of the room's time than one, and each page has its part of it", async () => {
  const turn = openTurn();
  const [flooding, ...others] = Array.from({ length: 50 }, () =>
    hearInTurns({ pause() {}, resume() {} }, turn),
  );
  const heard: string[] = [];
  const work = (name: string) => () => {
    heard.push(name);
    for (const began = performance.now(); performance.now() - began < 0.3; );
  };
  for (let message = 0; message < 100; message++) flooding?.(work("flood"));
  for (const hear of others) hear(work("a word"));
  let most = 0;
  for (let before = heard.length; heard.length < 149; before = heard.length) {
    await setImmediate();
    most = Math.max(most, heard.length - before);
  }
  expect(most).toBeLessThan(10);
  expect(heard.lastIndexOf("a word")).toBeLessThan(60);
});
