import { expect, test, vi } from "vitest";
import { set } from "../control/paramBus.ts";
import { updateCueElement } from "../engine/registerCue.ts";
import { openScore } from "../engine/scoreForTests.ts";
import "./oscOut.ts";

const sent = vi.hoisted(() => [] as unknown[]);
vi.mock("../control/oscOutput.ts", () => ({
  sendOSC: ({ args }: { args: unknown }) => sent.push(args),
}));

test("a change of one value sends them all, until the cue changes", async () => {
  set("pad.x", 0.5);
  set("pad.y", 0.25);
  const svg = await openScore(
    `<rect data-velmora="oscOut(addr:/fx, cut:follow(pad.x, 0, 100), q:7, mix:follow(pad.y))" width="9" height="9"/>`,
  );
  expect(sent).toEqual([[50, 7, 0.25]]);
  set("pad.x", 0.1);
  expect(sent.at(-1)).toEqual([10, 7, 0.25]);
  // A controller repeats it, with as many digits as OSC has.
  set("pad.x", 0.1);
  set("pad.x", Math.fround(0.1));
  expect(sent).toHaveLength(2);
  updateCueElement(svg.querySelector("rect"), "oscOut(addr:/fx, mix:follow(pad.y))");
  sent.length = 0;
  set("pad.x", 0);
  expect(sent).toEqual([]);
});
