import { beforeEach, expect, test, vi } from "vitest";
import { handleSocketMessage, isConnected, setSocketEnabled } from "../core/room.ts";
import { identity } from "./identity.ts";

const told: unknown[] = [];

/** A connection that is open at once. */
class OpenLine {
  static readonly OPEN = 1;
  readonly readyState = 1;
  close() {}
  send(text: string) {
    told.push(JSON.parse(text));
  }
}

beforeEach(async () => {
  localStorage.clear();
  identity.localClientName = identity.localClientColor = undefined;
  vi.stubGlobal("WebSocket", OpenLine);
  setSocketEnabled(true);
  await vi.waitFor(() => expect(isConnected()).toBe(true));
  told.length = 0;
  return () => {
    setSocketEnabled(false);
    vi.unstubAllGlobals();
  };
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
});
