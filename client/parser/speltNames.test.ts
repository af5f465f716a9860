import { expect, test } from "vitest";
import { cueInName, plainId } from "./speltNames.ts";

test.each([
  ["my_x5F_line", "my_line"],
  ["Boje__x28_1_x29_", "Boje (1)"],
  ["rehearsal_x5F_B_1_", "rehearsal_B"],
  ["rehearsal_x5F_1", "rehearsal_1"],
  ["bell_00000093854217710654321980000008312345678901234567_", "bell"],
  ["violin_1", "violin_1"],
  ["prop_0_1", "prop_0_1"],
])("%s is called %s", (id, name) => {
  expect(plainId(id)).toBe(name);
});

test.each<[Record<string, string>, string]>([
  [{ id: "osc(addr:bell)" }, "osc(addr:bell)"],
  [{ id: "osc_x28_addr_x3A_my_x5F_bell_x2C__value_x3A_1_x29__1_" }, "osc(addr:my_bell, value:1)"],
  [{ id: "osc_x28_addr:bell_x29__0000008312345678901234567_" }, "osc(addr:bell)"],
  [{ id: "osc_addr_bell_-2", "data-name": "osc(addr:bell)" }, "osc(addr:bell)"],
  [{ id: "propagate_x28_osc_x28_addr_x3A_a_x29__x29_" }, "propagate(osc(addr:a))"],
  [{ id: "Boje__x28_1_x29_", "data-name": "Boje (1)" }, ""],
])("%j holds the cue %j", (names, cue) => {
  expect(cueInName((name) => names[name])).toBe(cue);
});
