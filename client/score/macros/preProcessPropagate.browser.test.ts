import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setCueKeeper } from "../cueKeeper.ts";
import { propagate, reexpandPropagateGroups, unexpandPropagateGroup } from "./preProcessPropagate.ts";

beforeEach(() => {
  for (const level of ["info", "debug", "warn"] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

function draw(content: string): SVGSVGElement {
  document.body.innerHTML = `<svg id="score" viewBox="0 0 400 300" width="400" height="300">${content}</svg>`;
  return document.querySelector("svg")!;
}

const cuesOf = (selector: string) =>
  Array.from(document.querySelectorAll(selector), (element) => element.getAttribute("data-velmora"));

test("each member gets its own draws and uid, and un-expansion gives back what it had", () => {
  const released: Element[] = [];
  setCueKeeper({ release: (element) => released.push(element), scan: async () => {} });
  const root = draw(`
    <g id="drops" data-velmora="fade(mode:in) propagate(scale(values:[\${1},\${1}]), irnd(10,99))">
      <circle data-velmora="rotate(dur:4)" /><g class="velmora-anim"><rect /></g><path id="last" />
    </g>`);
  propagate(root);
  const group = document.querySelector("#drops")!;
  expect(cuesOf("#drops")).toEqual(["fade(mode:in)"]);
  expect(group.getAttribute("data-velmora-diskid")).toBe("drops");
  expect(cuesOf(".velmora-anim")).toEqual([null]);
  const cues = cuesOf("circle, rect, path");
  cues.forEach((cue, index) => {
    expect(cue).toMatch(new RegExp(`^scale\\(values:\\[\\d\\d,\\d\\d\\], uid:prop_0_${index}\\)$`));
  });
  expect(new Set(cues).size).toBe(3);

  expect(unexpandPropagateGroup(group)).toBe(3);
  expect(cuesOf("circle, rect, path")).toEqual(["rotate(dur:4)", null, null]);
  expect(released.map((element) => element.tagName)).toEqual(["circle", "rect", "path"]);
});

test("all screens draw the same for a score, and each of its groups something else", () => {
  const wheels = `<g data-velmora="propagate(rotate(dur:\${1}), rnd(1,9))"><rect/><rect/></g>`;
  const drawn = () => {
    propagate(draw(wheels + wheels));
    return cuesOf("rect").map((cue) => cue!.split(",")[0]);
  };
  const cues = drawn();
  expect(new Set(cues).size).toBe(4);
  expect(drawn()).toEqual(cues);
});

test("a template in the id is parked under a plain id that is free", () => {
  const template = "propagate(scale(2, uid:m))";
  propagate(
    draw(`<g id="propagate-m"/><g id="${template}"><circle/></g><g id="${template}-2"><circle/></g>`),
  );
  const [, group, duplicate] = document.querySelectorAll("svg > g");
  expect(group!.id).toBe("propagate-m-2");
  expect(group!.getAttribute("data-velmora-diskid")).toBe(template);
  expect(cuesOf("circle")).toEqual(["scale(2, uid:m_0)", null]);
  expect(duplicate!.id).toBe("propagate-m-3");
  expect(console.warn).toHaveBeenCalledWith(
    `[propagate] ⚠️ malformed propagate() template — not expanding: ${template}-2`,
  );
});

test("groups inside groups are expanded, whether drawn so or made so by the outer template", () => {
  propagate(
    draw(`
    <g data-velmora="propagate(rotate(9, uid:out))">
      <g id="drawn" data-velmora="propagate(scale(2, uid:in))"><circle/><circle/></g>
    </g>
    <g data-velmora="propagate(propagate(fade(dur:\${1})), 3)"><g id="made"><rect/><rect/></g></g>`),
  );
  expect(cuesOf("#drawn")).toEqual(["rotate(9, uid:out_0)"]);
  expect(cuesOf("circle")).toEqual(["scale(2, uid:in_0)", "scale(2, uid:in_1)"]);
  expect(cuesOf("#made")).toEqual([null]);
  expect(cuesOf("rect")).toEqual(["fade(dur:3, uid:prop_0_0)", "fade(dur:3, uid:prop_0_1)"]);
});

test("an edited template replaces all that the old one gave, and no uid is given twice", async () => {
  const scanned: Element[] = [];
  setCueKeeper({ release: () => {}, scan: async (root) => void scanned.push(root) });
  const root = draw(`
    <g id="a" data-velmora="propagate(rotate(1))"><circle/></g>
    <g id="b" data-velmora="propagate(propagate(scale(2)))"><g><rect/></g></g>`);
  propagate(root);
  const group = document.querySelector("#b")!;
  group.setAttribute("data-velmora", "propagate(color(#f00))");
  await reexpandPropagateGroups([group]);
  expect(cuesOf("circle, #b > g, rect")).toEqual([
    "rotate(1, uid:prop_0_0)",
    "color(#f00, uid:prop_1_0)",
    null,
  ]);
  expect(scanned).toEqual([group]);
});

test("a pattern-filled shape becomes the objects that one sees, and goes with them", async () => {
  const root = draw(`
    <defs>
      <pattern id="dots" width="20" height="20" patternUnits="userSpaceOnUse" fill="red">
        <circle cx="0" cy="0" r="3"/><circle cx="20" cy="0" r="3"/><circle cx="0" cy="20" r="3"/><circle cx="20" cy="20" r="3"/>
      </pattern>
      <pattern id="moved" href="#dots" x="10" y="10" patternTransform="translate(100 0) scale(2)"/>
    </defs>
    <rect id="field" x="100" y="0" width="80" height="120" style="opacity:0.5;fill:url(#moved)"
      data-velmora="propagate(scale(2, uid:dot))"/>`);
  propagate(root);
  const group = document.querySelector("#field")!.previousElementSibling!;
  expect(cuesOf("#field")).toEqual([null]);
  expect(group.getAttribute("data-velmora-diskid")).toBe("field");
  const origin = root.getBoundingClientRect();
  const centres = Array.from(group.children, (dot) => {
    const box = dot.getBoundingClientRect();
    return [box.x + box.width / 2 - origin.x, box.y + box.height / 2 - origin.y].map(Math.round);
  });
  expect(centres).toEqual([
    [120, 20],
    [160, 20],
    [120, 60],
    [160, 60],
    [120, 100],
    [160, 100],
  ]);
  propagate(root);
  expect(group.children).toHaveLength(6);
  const { style } = document.getElementById("field")!;
  style.cursor = "pointer";
  await Promise.resolve();
  expect(getComputedStyle(group).opacity).toBe("0.5");
  style.display = "none";
  await expect.poll(() => group.getBoundingClientRect().width).toBe(0);
});
