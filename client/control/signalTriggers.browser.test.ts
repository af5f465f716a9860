/*
 * Registers triggers on a real element and writes values to the bus, noting which cues fire and in
 * what order. Ending the element's cue scope is what removes its triggers, both between scans and
 * after each test.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { isObjectTrig } from "../parser/trigModes.ts";
import { endCueScope } from "../state/cueScope.ts";
import { hasSubscribers, set } from "./paramBus.ts";
import { isSignalTrig, registerSignalTrigger } from "./signalTriggers.ts";

let element: Element;
let fired: string[] = [];
beforeEach(() => {
  element = document.body.appendChild(document.createElement("div"));
  fired = [];
});
afterEach(() => {
  endCueScope(element);
  element.remove();
});

function register(cue: string, condition = "knob.t>0.7", once = false): void {
  registerSignalTrigger(condition, () => fired.push(cue), { key: element, cue, once });
}

function write(...values: unknown[]): void {
  for (const value of values) set("knob.t", value);
}

test("a cue fires each time its condition becomes true, and not while it stays so", () => {
  write(0.9);
  register("bell");
  // The condition held at registration, so 0.95 is no rise. 0.8 fires after 0.2, the text leaves
  // the state as it was, and 0.71 fires after 0.1.
  write(0.95, 0.2, 0.8, 0.9, "text", 0.8, 0.1, 0.71);
  expect(fired).toEqual(["bell", "bell"]);
});

test("cues of one element keep apart, and a fresh scan replaces each", () => {
  // With a value above 0.7 left on the bus, the triggers would count as met already and miss the
  // first rise.
  write(0);
  for (let scan = 0; scan < 2; scan++) {
    endCueScope(element);
    register("bell");
    register("light");
    register("start", "knob.t>=0.5", true);
  }
  write(1, 0);
  // Already spent for this element, so nothing is registered and the second rise fires only the
  // other two.
  register("start", "knob.t>=0.5", true);
  write(1);
  expect(fired).toEqual(["bell", "light", "start", "bell", "light"]);
});

test("an element whose cues have gone fires nothing and is forgotten", () => {
  write(0);
  register("bell");
  endCueScope(element);
  write(1);
  expect(fired).toEqual([]);
  expect(hasSubscribers("knob.")).toBe(false);
});

test.each([
  ["knob.t>0.7", "signal"],
  ["pad.left.x <= -2", "signal"],
  ["mover", "object"],
  ["Edge", "word"],
  ["manual", "word"],
  ["", "word"],
  [null, "word"],
])("trig:%s names a %s", (trig, kind) => {
  expect([isSignalTrig(trig), isObjectTrig(trig)]).toEqual([kind === "signal", kind === "object"]);
});
