import { expect, test } from "vitest";
import { isAuthoredExtentGroup } from "./authoredExtent.ts";

test.each([
  ['<g><rect id="cue"/><path/></g>', true],
  ['<g><rect id="cue"/><line/><text/></g>', true],
  ['<g><path id="cue"/><rect/></g>', false],
  ['<g id="layer1"><rect id="cue"/><path/></g>', false],
  [`<g><rect id="cue"/>${"<path/>".repeat(6)}</g>`, false],
  [`<g><rect id="cue"/><g class="velmora-waveform"/>${"<path/>".repeat(5)}</g>`, true],
  ['<a><rect id="cue"/><path/></a>', false],
])("%s is a cue with its extent: %s", (markup, expected) => {
  document.body.innerHTML = `<svg>${markup}</svg>`;
  const cue = document.querySelector("#cue");
  expect(cue && isAuthoredExtentGroup(cue.parentElement, cue)).toBe(expected);
});
