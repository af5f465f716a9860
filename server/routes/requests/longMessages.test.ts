import { expect, test } from "vitest";
import { longestOver } from "./longMessages.ts";

test("of messages that are too much together the longest go, and no more than must", () => {
  const held = [1, 9, 4, 9, 0].map((size) => ({ size }));
  const gone = (most: number) => longestOver(most, [...held]).map(({ size }) => size);
  expect(gone(23)).toEqual([]);
  expect(gone(22)).toEqual([9]);
  expect(gone(13)).toEqual([9, 9]);
  expect(gone(4)).toEqual([9, 9, 4]);
});
