import { beforeEach, expect, test } from "vitest";
import { openLineForTests } from "../core/openLineForTests.ts";
import { handleSocketMessage } from "../core/room.ts";
import { identity } from "./identity.ts";

const told = openLineForTests();

beforeEach(() => {
  localStorage.clear();
  identity.localClientName = identity.localClientColor = undefined;
});

test.each([
  ["has neither name nor colour", {}, ["guest-1", "#aaa"], []],
  [
    "has a name from an earlier visit",
    { clientName: "Ada" },
    ["Ada", "#aaa"],
    [{ name: "Ada", color: "#aaa" }],
  ],
  ["has both", { clientName: "Ada", clientColor: "#111" }, ["Ada", "#111"], [{ name: "Ada", color: "#111" }]],
  ["has a colour alone", { clientColor: "#111" }, ["guest-1", "#111"], []],
])("the room greets a device that %s", (_, stored, settled, answer) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  handleSocketMessage(`{"type":"welcome","name":"guest-1","color":"#aaa"}`);
  expect([identity.localClientName, identity.localClientColor]).toEqual(settled);
  expect(told).toMatchObject(answer);

  told.length = 0;
  handleSocketMessage(`{"type":"welcome","name":"guest-2","color":"#bbb"}`);
  expect(told).toMatchObject([{ name: settled[0], color: settled[1] }]);

  // A guest is still the same one after a reload, and finds again what was kept under that name.
  identity.localClientName = undefined;
  handleSocketMessage(`{"type":"welcome","name":"guest-3","color":"#ccc"}`);
  expect(identity.localClientName).toBe(settled[0]);
});
