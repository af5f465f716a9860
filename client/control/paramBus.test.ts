/*
 * Checks the bus on its own: the order in which followers are called, what happens when they fail
 * or change the list during a write, and how paths are stored, searched and taken apart. The store
 * is shared between the tests, so they write to different paths and end their subscriptions.
 */
import { afterEach, expect, test, vi } from "vitest";
import { get, hasSubscribers, parsePath, set, snapshot, subscribe } from "./paramBus.ts";

afterEach(() => vi.restoreAllMocks());

test("a write reaches the followers of its path, then of its prefixes, changed or not", () => {
  const heard: string[] = [];
  const ends = ["osc:*", "order.t", "*", "order.*", "order.t"].map((pattern, index) =>
    subscribe(pattern, (value, path) => heard.push(`${index} ${path}=${value}`)),
  );
  expect(heard).toEqual([]);
  expect(set("order.t", 1)).toBe(true);
  // false says that the value is the same; the followers are called all the same, hence `once`
  // twice below.
  expect(set("order.t", 1)).toBe(false);
  expect(set("osc:a/b", [1, 2])).toBe(true);
  for (const end of ends) end();
  set("order.t", 2);
  const once = ["1 order.t=1", "4 order.t=1", "2 order.t=1", "3 order.t=1"];
  expect(heard).toEqual([...once, ...once, "0 osc:a/b=1,2", "2 osc:a/b=1,2"]);
});

test("a follower that fails or ends another during a write disturbs nobody else", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const heard: string[] = [];
  const ends = [
    subscribe("busy.t", () => {
      heard.push("first");
      ends[2]?.();
      // Joins while the write is going through the earlier list, so it must not hear this write.
      ends.push(subscribe("busy.t", () => heard.push("newcomer")));
      throw new Error("gone");
    }),
    subscribe("busy.t", () => heard.push("second")),
    subscribe("busy.t", () => heard.push("ended by the first")),
  ];
  set("busy.t", 1);
  for (const end of ends) end();
  expect(heard).toEqual(["first", "second"]);
  expect(console.error).toHaveBeenCalledWith("[ParamBus] Subscriber error:", expect.any(Error));
  expect(hasSubscribers("busy.")).toBe(false);
});

test("hasSubscribers answers for paths and prefixes, until they end", () => {
  for (const pattern of ["seen.angle", "seen.an*", "se*", "*"]) {
    expect(hasSubscribers("seen."), `before ${pattern}`).toBe(false);
    const end = subscribe(pattern, () => {});
    expect(hasSubscribers("seen."), pattern).toBe(true);
    end();
  }
  // Begins with "seen" but not with "seen.", so the dot has to count.
  const end = subscribe("seenToo.angle", () => {});
  expect(hasSubscribers("seen.")).toBe(false);
  end();
});

test("a path without text is refused, and a snapshot holds whatever path was written", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const before = snapshot();
  expect(set("", 1)).toBe(false);
  expect(set(undefined as unknown as string, 1)).toBe(false);
  expect(snapshot()).toEqual(before);
  // Plain assignment to an object would not create a property of this name; the snapshot has to
  // hold it as an ordinary entry.
  set("__proto__", 5);
  set("kept.t", undefined);
  expect(Object.entries(snapshot("__"))).toEqual([["__proto__", 5]]);
  // A written undefined counts as a value, so the fallback 7 is for the path never written.
  expect([get("kept.t", 7), get("never.t", 7), get("never.t")]).toEqual([undefined, 7, undefined]);
});

test.each([
  ["osc:pedal/1", { uid: "", channel: "", address: "pedal/1" }],
  ["pad.left.x", { uid: "pad", channel: "left.x", address: "" }],
  ["cue:synthA.amp", { uid: "cue:synthA", channel: "amp", address: "" }],
  ["fader", null],
  [".t", null],
  ["fader.", null],
  [3, null],
])("parsePath(%j)", (path, parts) => {
  expect(parsePath(path)).toEqual(parts);
});
