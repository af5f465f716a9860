import { expect, test } from "vitest";
import { defineCue } from "../../engine/defineCue.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { propagate } from "../../score/macros/preProcessPropagate.ts";
import { cueState } from "../../state/cueState.ts";
import { rewriteCue } from "./rewriteCue.ts";

defineCue("cueOsc", { fire: () => {} });

test("a group whose template stood in its id has the cue that is written there next, and fires it", async () => {
  const svg = await openScore(`<g id="propagate(osc(addr:each))"><rect width="9" height="9"/></g>`);
  propagate(svg);
  const group = svg.querySelector("g")!;
  for (const [text, owner] of [
    ["osc(addr:all)", group],
    ["propagate(osc(addr:each, uid:a))", group.firstElementChild],
    ["osc(addr:all)", group],
  ] as const) {
    await rewriteCue(group, text);
    expect(cueState.cues.map(({ element }) => element)).toEqual([owner]);
  }
});
