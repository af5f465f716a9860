/*
 * Checks, with no server running, which messages have to go when memory is short, and that a
 * socket keeps no listener after its messages have ended.
 */
import { Socket } from "node:net";
import { expect, test } from "vitest";
import { longestOver, messageBegins, messageEnds } from "./longMessages.ts";

test("of messages that are too much together the longest go, and no more than must", () => {
  const held = [1, 9, 4, 9, 0].map((size) => ({ size }));
  const gone = (most: number) => longestOver(most, [...held]).map(({ size }) => size);
  expect(gone(23)).toEqual([]);
  expect(gone(22)).toEqual([9]);
  // The sizes add up to 23: the first 9 leaves 14, still above 13, so the second goes too.
  expect(gone(13)).toEqual([9, 9]);
  expect(gone(4)).toEqual([9, 9, 4]);
});

test("a connection that lasts for many requests keeps nothing of those that are over", () => {
  const socket = new Socket();
  const listeners = socket.listenerCount("close");
  for (let request = 0; request < 3; request++) {
    messageBegins(socket);
    messageEnds(socket);
  }
  expect(socket.listenerCount("close")).toBe(listeners);
});
