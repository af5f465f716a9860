/*
 * Feeds a welcome message to the room's handler and compares what the page then sends, as gathered
 * in one array.
 */
import { expect, test } from "vitest";
import { openLineForTests } from "../core/openLineForTests.ts";
import { handleSocketMessage } from "../core/room.ts";
import { identity, performerName } from "./identity.ts";

const told = openLineForTests();

test("a page tells each greeting who it is, whatever the room would call it", () => {
  Object.assign(identity, { localClientName: "Ada", localClientColor: "#111111" });
  // The offered name and colour go unused: the answer is built from `identity` alone.
  handleSocketMessage(`{"type":"welcome","name":"guest-1","color":"#aaaaaa"}`);
  expect(told).toEqual([{ type: "update_client_name", name: "Ada", color: "#111111" }]);
  expect(performerName()).toBe("Ada");
});
