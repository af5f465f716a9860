import { expect, test, vi } from "vitest";
import { edgesTo } from "../control/edges.ts";
import { scopeOf } from "../state/cueScope.ts";
import { cueState } from "../state/cueState.ts";
import { reachMoment } from "../state/projectLife.ts";
import { defineCue } from "./defineCue.ts";
import { registerSingleCue, unregisterSingleCue, updateCueElement } from "./registerCue.ts";
import { assignCues } from "./scanCues.ts";
import { openScore, play } from "./scoreForTests.ts";

const fired: unknown[] = [];
defineCue("cueText", { fire: (cue) => fired.push(cue.args[0]?.value) });

test("a cue that comes later fires like the others, and is gone once released", async () => {
  const svg = await openScore(`<rect id="text(pick:a)" x="100" width="50" height="20"/>`);
  const late = svg.querySelector("rect")!.cloneNode() as Element;
  late.removeAttribute("data-velmora");
  late.setAttribute("x", "200");
  svg.append(late);
  expect(registerSingleCue(late)).toMatchObject({ key: "text(pick:a)#dyn2", homeWorldX: 200 });
  play(90, 110, 210);
  expect(fired.splice(0)).toEqual(["a", "a"]);
  expect(unregisterSingleCue(late)).toBe(true);
  expect(unregisterSingleCue(late)).toBe(false);
  expect(cueState.cues).toHaveLength(1);
});

test("an edited cue replaces the one before it, where the element carries its text", async () => {
  const svg = await openScore(
    `<rect id="bell" data-velmora="synth(uid:s, freq:follow(a.t))" x="100" width="50" height="20"/>`,
  );
  const element = svg.querySelector("rect")!;
  expect(updateCueElement(element, "text(value:new)")).toMatchObject({ id: "text(value:new)", element });
  expect([element.id, cueState.cues.length, edgesTo("s")]).toEqual(["bell", 1, []]);
  play(90, 110);
  expect(fired.splice(0)).toEqual(["new"]);

  updateCueElement(element, "text(value:manual, trig:manual)");
  expect(cueState.cues).toEqual([]);
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  element.removeAttribute("data-velmora");
  expect(registerSingleCue(element)).toBeNull();
  expect(warn).toHaveBeenCalledWith("[registerSingleCue] No valid cue expression:", "bell");
  vi.restoreAllMocks();
});

test("what a cue has begun ends when it is read anew, goes, or another project opens", async () => {
  await reachMoment("opening");
  const running: string[] = [];
  defineCue("cueDisplay", {
    found({ element, expression }) {
      running.push(expression);
      scopeOf(element).add(() => running.splice(running.indexOf(expression), 1));
      return "taken";
    },
  });
  const svg = await openScore(
    `<g><rect data-velmora="display(uid:a)"/><rect data-velmora="display(uid:b)"/></g>`,
  );
  const [a, b] = svg.querySelectorAll("rect");
  await assignCues(svg.querySelector("g")!, cueState.cues);
  expect(running).toEqual(["display(uid:a)", "display(uid:b)"]);
  updateCueElement(a!, "display(uid:c)");
  unregisterSingleCue(b!);
  expect(running).toEqual(["display(uid:c)"]);
  await reachMoment("opening");
  expect(running).toEqual([]);
});
