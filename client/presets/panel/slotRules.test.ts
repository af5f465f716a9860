/*
 * Follows one preset through three launchers: reading them, listing and finding slots, moving the
 * preset and taking it out.
 */
import { expect, test } from "vitest";
import {
  assignPreset,
  findPresetSlot,
  readLaunchers,
  readSlotKey,
  slotKey,
  slotPlaces,
} from "./slotRules.ts";

const preset = (name: string) => ({ type: "preset", name });

test("a preset moves from slot to slot, also from one launcher to another", () => {
  const kept = [
    ["left:1", { banks: [{ slots: [preset("calm"), { type: "sequence", name: "storm" }] }] }],
    ["right", { banks: [{ slots: [null, preset("calm"), null] }, { slots: [] }] }],
    ["new", {}],
  ] as const;
  const launchers = readLaunchers(kept, 8);
  // As many as in the first bank, or as usual.
  expect(slotPlaces(launchers)).toHaveLength(2 + 3 + 3 + 8);
  // The uid has a colon of its own, so the key is "left:1:0:0". Bank and slot must be taken from
  // its end to read it back.
  const place = { uid: "left:1", bank: 0, slot: 0 };
  expect(findPresetSlot(launchers, "calm")).toEqual(place);
  expect(findPresetSlot(launchers, "storm")).toBeNull();
  expect(readSlotKey(slotKey(place))).toEqual(place);

  const changed = assignPreset(launchers, "calm", { uid: "right", bank: 1, slot: 2 });
  // Only the first "calm" is emptied, so the one already in "right" stays. The second bank there,
  // kept without slots, comes out with three.
  expect([...changed].map(([uid, { banks }]) => [uid, ...banks.map(({ slots }) => slots)])).toEqual([
    ["left:1", [null, { type: "sequence", name: "storm" }]],
    ["right", [null, preset("calm"), null], [null, null, preset("calm")]],
  ]);
  expect([...assignPreset(launchers, "calm", null).keys()]).toEqual(["left:1"]);
  expect(assignPreset(launchers, "unknown", null).size).toBe(0);
});
