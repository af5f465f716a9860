/*
 * Pins where a name counts as given in a drawing's text: as an id, a label, a uid or a group, but
 * not in shown words, lists or references from other cues.
 */
import { expect, test } from "vitest";
import { isGiven } from "./names.ts";

test.each([
  [`<path id="tide" d="M0 0"/>`, true],
  [`<g id="g1" inkscape:label="tide"/>`, true],
  [`<rect data-velmora="rotate(dur:2, uid:tide)"/>`, true],
  [`<rect data-velmora="o2p(path:a, group: 'tide')"/>`, true],
  [`<rect data-velmora="osc(addr:a, uid:tide2)"/>`, false],
  [`<text id="text1">the tide turns</text>`, false],
  [`<rect data-velmora="text(cycle:['low tide', 'tide'])"/>`, false],
  [`<rect data-velmora="o2p(path:a, toggleStates:[calm, tide])"/>`, false],
  [`<rect data-velmora="button(label:'Tide', trigger:ui(uid:tide, action:toggle))"/>`, false],
  [`<rect data-velmora="trans(to:tide)"/>`, false],
])("in %s, the name “tide” is given: %s", (drawing, expected) => {
  // Names are matched whole, so tide2 leaves tide free.
  expect(isGiven("tide", drawing)).toBe(expected);
});
