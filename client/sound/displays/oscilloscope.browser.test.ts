import { expect, test } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { renderScope } from "./oscilloscope.ts";

const frame = () => runFrame(performance.now());

async function open(drawing: string, look = {}) {
  const svg = await openScore(drawing);
  const element = svg.querySelector("rect")!;
  const scope = renderScope({ uid: "synth", element, wave: "square", ...look })!;
  await frame();
  return { svg, element, scope };
}

const HOST = '<rect id="host" x="100" y="10" width="200" height="60"/>';

/** How high the trace is, as a share of the room that it has. */
function traceHeight(svg: Element): number {
  const room = svg.querySelector(".velmora-scope rect")!.getBoundingClientRect();
  return svg.querySelector("polyline")!.getBoundingClientRect().height / room.height;
}

test("it shows its wave while nothing sounds, and what is heard while something does", async () => {
  const { svg, element, scope } = await open(HOST);
  expect(traceHeight(svg)).toBeCloseTo(0.8, 1);
  scope.start(new AnalyserNode(sharedAudioCtx));
  await frame();
  expect(traceHeight(svg)).toBeLessThan(0.1);
  scope.setLook({ wave: "sine" });
  scope.stop();
  expect(traceHeight(svg)).toBeCloseTo(0.8, 1);
  expect(renderScope({ uid: "synth", element })).toBe(scope);
  scope.scope.dispose();
  expect(svg.querySelector(".velmora-scope")).toBeNull();
});

test("its label leaves room for the trace, and none is drawn on a low element", async () => {
  for (const [height, lines] of [
    [60, 1],
    [8, 0],
  ]) {
    const { svg } = await open(`<rect width="200" height="${height}"/>`, {
      label: ["sine | ", { marked: "440Hz" }],
    });
    expect(svg.querySelectorAll("text")).toHaveLength(lines!);
  }
});

test.each(["1 0 0 -1 0 80", "-1 0 0 1 400 0"])(
  "letters are not mirrored in a layer that is, by matrix(%s)",
  async (matrix) => {
    const { svg, element } = await open(`<g transform="matrix(${matrix})">${HOST}</g>`, { label: "sine" });
    const label = svg.querySelector("text")!;
    const { a, d } = label.getScreenCTM()!;
    expect([a > 0, d > 0]).toEqual([true, true]);
    const [text, host] = [label, element].map((one) => one.getBoundingClientRect());
    expect(Math.abs(text!.left - host!.left)).toBeLessThan(3);
    expect(Math.abs(text!.top - host!.top)).toBeLessThan(3);
  },
);

test("the composer's own line to the end of the sound has dashes, as long as the picture is there", async () => {
  const own = await open(`<g>${HOST}<path id="own" style="stroke:#123" d="M300 40h90"/></g>`);
  const path = own.svg.querySelector<SVGElement>("#own")!;
  expect([path.style.strokeDasharray, path.style.stroke]).toEqual(["8, 4", "rgb(17, 34, 51)"]);
  own.scope.scope.dispose();
  expect(path.getAttribute("style")).toBe("stroke:#123");
});
