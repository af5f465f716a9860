import { expect, test, vi } from "vitest";
import { edgesTo } from "../control/edges.ts";
import { cueState } from "../state/cueState.ts";
import { defineCue } from "./defineCue.ts";
import { registerSingleCue, unregisterSingleCue, updateCueElement } from "./registerCue.ts";
import { openScore, play } from "./scoreForTests.ts";

const fired: unknown[] = [];
defineCue("cueText", { fire: (cue) => fired.push(cue.args[0]?.value) });

test("a cue that comes later fires like the others, and is gone once released", async () => {
  const svg = await openScore(`<rect id="text(value:a)" x="100" width="50" height="20"/>`);
  const late = svg.querySelector("rect")!.cloneNode() as Element;
  late.removeAttribute("data-velmora");
  late.setAttribute("x", "200");
  svg.append(late);
  expect(registerSingleCue(late)).toMatchObject({ key: "text(value:a)#dyn2", homeWorldX: 200 });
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
