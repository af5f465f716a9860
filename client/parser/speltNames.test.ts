/*
 * Checks how names given in a drawing program turn back into the text that was typed there. The
 * rows go through `plainId`, `cueInName` or `nameThat` with `isBlockName`; the latter two read
 * attributes through a callback, so a plain record or closure can take the place of an element.
 */
import { expect, test } from "vitest";
import { cueInName, isBlockName, nameThat, plainId } from "./speltNames.ts";

// An id that neither ends in `_` nor holds `_x` comes back untouched, so `violin_1` keeps its
// number while `rehearsal_x5F_B_1_` loses its closing `_1_`.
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

// Doubtful ids must give an empty text: the `_` inside `my_bell` could have been another
// character, and `frequenz` is no parameter of `synth`.
test.each<[Record<string, string>, string]>([
  [{ id: "osc(addr:bell)" }, "osc(addr:bell)"],
  [{ id: "osc_x28_addr_x3A_my_x5F_bell_x2C__value_x3A_1_x29__1_" }, "osc(addr:my_bell, value:1)"],
  [{ id: "osc_x28_addr:bell_x29__0000008312345678901234567_" }, "osc(addr:bell)"],
  [{ id: "osc_addr_bell_-2", "data-name": "osc(addr:bell)" }, "osc(addr:bell)"],
  [{ id: "propagate_x28_osc_x28_addr_x3A_a_x29__x29_" }, "propagate(osc(addr:a))"],
  [{ id: "Boje__x28_1_x29_", "data-name": "Boje (1)" }, ""],
  [{ id: "rect1", "inkscape:label": "osc(addr:bell, pitch:'C 4')" }, "osc(addr:bell, pitch:'C 4')"],
  [{ id: "layer1", "inkscape:label": "Text (old)" }, ""],
  [{ id: "osc_addr:bell_" }, "osc(addr:bell)"],
  [{ id: "synth_freq:330__waveform:none_" }, "synth(freq:330, waveform:none)"],
  [{ id: "osc_addr:my_bell_" }, ""],
  [{ id: "synth_frequenz:330_" }, ""],
  [{ id: "text_2_" }, ""],
])("%j holds the cue %j", (names, cue) => {
  expect(cueInName((name) => names[name])).toBe(cue);
});

test.each([
  ["reuse_legend_", "reuse(legend)"],
  ["use_legend_", "use(legend)"],
  ["use_legend__self", "use(legend)@self"],
  ["use_path:waves__index:2_", "use(path:waves, index:2)"],
  ["use_path:waves__index:rand_0__5__", "use(path:waves, index:rand(0, 5))"],
  ["use_path:waves__index:Pseq_0_2__inf___self", "use(path:waves, index:Pseq(0, 2, inf))@self"],
  ["use_2_", ""],
  ["user_menu_", ""],
])("%s holds the block %s", (id, block) => {
  expect(nameThat(isBlockName, (name) => (name === "id" ? id : null))).toBe(block);
});
