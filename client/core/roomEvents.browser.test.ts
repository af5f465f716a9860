/*
 * Checks the traffic in both directions between room messages and the window events that project
 * scripts use. Messages go in as text through `handleSocketMessage`, and scripts' words as
 * dispatched events; one list collects what is heard, so order and repeats show.
 */
import { expect, test } from "vitest";
import { handleSocketMessage, onMessage } from "./room.ts";
import "./roomEvents.ts";

test("scripts hear of each position that a latecomer is told, and one that comes later finds it", () => {
  const heard: unknown[] = [];
  const listen = (event: Event) => heard.push((event as CustomEvent).detail);
  addEventListener("velmora:pos-sync", listen);
  const posSyncMap = { fader: { kind: "o2p", t: 0.5 }, pad: { kind: "xy", handles: { a: { x: 1, y: 0 } } } };
  handleSocketMessage(JSON.stringify({ type: "pos_sync_snapshot", posSyncMap }));
  handleSocketMessage(`{"type":"pos_sync","kind":"o2p","uid":"fader","t":0.6}`);
  removeEventListener("velmora:pos-sync", listen);
  expect(heard).toMatchObject([
    { uid: "fader", kind: "o2p", t: 0.5 },
    { uid: "pad", handles: { a: { x: 1 } } },
    { type: "pos_sync", uid: "fader", t: 0.6 },
  ]);
  // Still the positions of the snapshot: the later move of `fader` to 0.6 reached listeners but
  // left this at 0.5.
  expect(Reflect.get(globalThis, "_posSyncSnapshot")).toEqual(posSyncMap);
});

test("what a script says under the name of a message, the page and other scripts hear once", () => {
  const heard: unknown[] = [];
  onMessage("pos_sync", ({ uid }) => heard.push(["page", uid]));
  onMessage("livecode_buffer_clear", ({ clientName }) => heard.push(["page", clientName]));
  const listen = (event: Event) => heard.push(["script", (event as CustomEvent).detail.uid]);
  addEventListener("velmora:pos-sync", listen);
  const say = (name: string, detail?: object) => dispatchEvent(new CustomEvent(name, { detail }));
  // The page comes first because the listener set up on import precedes the test's own. The
  // message it passes on is marked, so scripts get no second event.
  say("velmora:pos-sync", { kind: "o2p", uid: "fader", t: 0.5 });
  // Its own `type` wins over `livecode_buffer_update`, the first listed for this event.
  say("velmora:livecode-buffer", { type: "livecode_buffer_clear", clientName: "Ada" });
  removeEventListener("velmora:pos-sync", listen);
  expect(heard).toEqual([
    ["page", "fader"],
    ["script", "fader"],
    ["page", "Ada"],
  ]);
});
