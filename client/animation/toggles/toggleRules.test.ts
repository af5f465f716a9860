/*
 * Checks the pure rules of a toggle: what each double-click makes of it, and whether a written
 * `onToggle:` becomes a claim or a cue with its values filled in.
 */
import { expect, test } from "vitest";
import { afterDoubleClick, readOnToggle, type Toggle, type Toggles, UNTOUCHED } from "./toggleRules.ts";

const OWN = "#123456";
const none: Toggles = { oscToggle: false, toggleStates: null, toggleColors: null };
const states = ["idle", "claimed", "done"];

// Going back to state 0 ends ownership and, without a written colour, clears the colour. "#client"
// stands for the client's own colour. Where there are states, they take the click and OSC stays as
// it was.
test.each<[what: string, toggles: Partial<Toggles>, shown: string[]]>([
  ["three states", { toggleStates: states }, ["1 #123456 own", "2 #123456 own", "0 null"]],
  [
    "three states with colours",
    { toggleStates: states, toggleColors: ["none", "#client", "#00ff00"] },
    ["1 #123456 own", "2 #00ff00 own", "0 null"],
  ],
  ["states and OSC", { toggleStates: ["off", "on"], oscToggle: true }, ["1 #123456 own", "0 null"]],
  ["OSC", { oscToggle: true }, ["osc #123456 own", "no osc #123456", "osc #123456 own"]],
])("double-clicks go through %s", (_, toggles, shown) => {
  let toggle: Toggle | null = UNTOUCHED;
  const seen = shown.map(() => {
    // Each click starts from the result of the one before, so the order of `shown` matters.
    toggle = toggle && afterDoubleClick(toggle, { ...none, ...toggles }, OWN);
    if (!toggle) return null;
    const { oscMode, oscColor, stateIndex, color, isOwn } = toggle;
    const state = toggles.toggleStates
      ? `${stateIndex} ${color}`
      : `${oscMode ? "osc" : "no osc"} ${oscColor}`;
    return isOwn ? `${state} own` : state;
  });
  expect(seen).toEqual(shown);
  expect(afterDoubleClick(UNTOUCHED, none, OWN)).toBeNull();
});

// A claim's address loses its leading slash. In a cue, `$stateName` must be matched before
// `$state`, or "claimed" would come out as "2Name"; a null colour becomes empty text.
test.each<[written: string, order: string]>([
  ["osc(addr:/source/claim, uid:$uid, state:$state, client:$clientIndex)", "claim source/claim"],
  ["osc( addr: source)", "claim source"],
  [
    "text($stateName, at:$state, uid:$uid, color:$color, by:$clientIndex)",
    "cue text(claimed, at:2, uid:wheel, color:, by:3)",
  ],
])("a change of state orders %s", (written, expected) => {
  const change = { stateIndex: 2, stateName: "claimed", color: null, uid: "wheel", clientIndex: 3 };
  const order = readOnToggle(written, change);
  expect(`${order.type} ${order.type === "claim" ? order.addr : order.text}`).toBe(expected);
});
