import { afterEach, beforeEach, expect, test } from "vitest";
import { set } from "../../control/paramBus.ts";
import { makeScope } from "../../core/scope.ts";
import { unregisterSingleCue } from "../../engine/registerCue.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import "./display.ts";

beforeEach(() => replaceDrawingScope(makeScope()));
afterEach(() => replaceDrawingScope(null));

const onText = (cue: string) => `<text data-velmora='${cue}'>drawn</text>`;

test.each<[cue: string, text: string, later: string]>([
  ['display(v:follow(knob.t, 0, 100), fmt:"speed {v} % {w}", dec:0)', "speed 42 % {w}", "speed 80 % {w}"],
  ["display(x:follow(knob.t), y:follow(knob.y))", "0.4 0.8", "0.8 0.8"],
  ["display(v:follow(silent.t), dec:2.9)", "0.00", "0.00"],
  ["display(v:3, dec:200)", `3.${"0".repeat(100)}`, `3.${"0".repeat(100)}`],
])("%s", async (cue, text, later) => {
  set("knob.t", 0.42);
  set("knob.y", 0.77);
  const score = await openScore(onText(cue));
  expect(score.textContent).toBe(text);
  set("knob.t", 0.8);
  expect(score.textContent).toBe(later);
});

test.each<[host: string, drawn: string, shown: string]>([
  [
    "a text with parts",
    "<text CUE><tspan>a</tspan><tspan>b</tspan></text>",
    "<tspan>7</tspan><tspan>b</tspan>",
  ],
  [
    "a group",
    '<g CUE><rect width="9" height="9"></rect><text><tspan>a</tspan></text></g>',
    '<rect width="9" height="9"></rect><text>7</text>',
  ],
])("%s keeps its place and look, and has its words back without the cue", async (_, drawn, shown) => {
  const score = await openScore(drawn.replace("CUE", 'id="host" data-velmora="display(v:7, dec:0)"'));
  const host = score.querySelector("#host")!;
  expect(host.innerHTML).toBe(shown);
  unregisterSingleCue(host);
  expect(host.textContent).toMatch(/^ab?$/);
});

test("a shape has a text at its corner, for as long as it has the cue", async () => {
  const score = await openScore(
    '<rect data-velmora="display(v:7, dec:0)" x="30" y="40" width="9" height="9"/>',
  );
  const text = score.querySelector("rect + text.velmora-display")!;
  expect([text.getAttribute("x"), text.getAttribute("y"), text.textContent]).toEqual(["30", "40", "7"]);
  unregisterSingleCue(score.querySelector("rect"));
  expect(score.querySelector("text")).toBeNull();
});
