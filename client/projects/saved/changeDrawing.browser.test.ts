import { afterEach, expect, test } from "vitest";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { makeTestRun } from "../../animation/animationForTests.ts";
import { defineElementCue } from "../../animation/elementCue.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { makeScope } from "../../core/scope.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { noteSource, sourceOf } from "../../score/drawingSource.ts";
import { onMoved } from "../../score/movedElements.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { changeDrawing } from "./changeDrawing.ts";
import { compareDrawings } from "./compareDrawings.ts";

defineElementCue("cueRotate", { plan: () => ({ mode: "" }), begin: makeTestRun });
defineElementCue("cueScale", { plan: () => ({ mode: "" }), begin: makeTestRun, manners: { isRaised: true } });
afterEach(() => replaceDrawingScope(null));

const drawn = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:i="urn:i" viewBox="0 0 900 100">${content}</svg>`;

/** Opens one drawing, and changes it as if the other had been saved in its place. */
async function save(svg: SVGSVGElement, before: string, now: string) {
  if (!sourceOf(svg)) noteSource(svg, { file: "score.svg", text: before });
  const source = sourceOf(svg)!;
  return changeDrawing(svg, source, compareDrawings(readDrawing(source.text), readDrawing(now))!);
}

const LAYER = `<g id="layer"><rect id="a" width="9" height="9"/><path id="b" style="fill:red;stroke:blue" d="M0 0h9"/><circle r="4"/></g>`;

test.each([
  ["moved and restyled", LAYER.replace("fill:red", "fill:green;opacity:0.5").replace("M0 0", "M5 5")],
  ["new in the middle", LAYER.replace("<path", `<g i:label="x"><text>one</text></g><path class="c"`)],
  ["taken away", LAYER.replace(/<path.*?\/>/, "")],
  ["in another order", LAYER.replace(/(<rect.*?>)(.*)(<\/g>)/, "$2$1$3")],
  [
    "in another group",
    LAYER.replace(/(<path.*?>)(.*)<\/g>/, `$2</g><g id="other" transform="scale(2)">$1</g>`),
  ],
  [
    "with a new gradient",
    `<defs><linearGradient id="g"/></defs>${LAYER.replace("fill:red", "fill:url(#g)")}`,
  ],
])("a drawing on the screen becomes the one that was saved: %s", async (_, content) => {
  const svg = await openScore(LAYER);
  const untouched = svg.querySelector("circle");
  expect((await save(svg, drawn(LAYER), drawn(content)))?.text).toBe(drawn(content));
  const opened = new DOMParser().parseFromString(drawn(content), "image/svg+xml").documentElement;
  const lookOf = (root: Element) =>
    [...root.querySelectorAll<SVGElement>("*")].map(({ nodeName, parentElement, attributes, style }) => [
      nodeName,
      parentElement?.id,
      ...Array.from(attributes, ({ name, value }) => (name === "style" ? "" : `${name}=${value}`)).sort(),
      ...Array.from(style, (property) => `${property}:${style.getPropertyValue(property)}`).sort(),
    ]);
  opened.id = svg.id;
  expect(lookOf(svg)).toEqual(lookOf(opened));
  expect(sourceOf(svg)?.elements.map(({ nodeName }) => nodeName)).toEqual(
    [opened, ...opened.querySelectorAll("*")].map(({ nodeName }) => nodeName),
  );
  expect(svg.contains(untouched)).toBe(true);
});

test("what is drawn over a group hears that a shape in it was saved elsewhere, or is gone", async () => {
  const group = (content: string) => `<g id="choir" data-velmora="osc(addr:x)"><g>${content}</g></g>`;
  const states = [
    `<rect id="a" x="1"/><rect id="b"/>`,
    `<rect id="a" x="50"/><rect id="b"/>`,
    `<rect id="b"/>`,
  ];
  const svg = await openScore(group(states[0]!));
  const told = new Set<string>();
  const leave = onMoved(({ element }) => void told.add(element.id));
  for (const content of states.slice(1)) {
    told.clear();
    await save(svg, drawn(group(states[0]!)), drawn(group(content)));
    expect(told).toContain("choir");
  }
  leave();
});

test("an animation moves again once another has given up its name", async () => {
  replaceDrawingScope(makeScope());
  const content = (second: string) =>
    `<rect id="one" width="9" height="9" data-velmora="rotate(uid:wheel)"/><rect id="two" width="9" height="9"${second}/>`;
  const svg = await openScore(content(""));
  const text = (second: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content(second)}</svg>`;
  noteSource(svg, { file: "score.svg", text: text("") });
  for (const [cue, owner] of [
    ["rotate(uid:wheel)", "two"],
    ["rotate(uid:other)", "one"],
  ]) {
    const source = sourceOf(svg)!;
    const saved = text(` data-velmora="${cue}"`);
    const changes = compareDrawings(readDrawing(source.text), readDrawing(saved))!;
    expect((await changeDrawing(svg, source, changes))?.text).toBe(saved);
    expect(velmoraAnimRegistry["wheel"]?.el.id).toBe(owner);
  }
});

test("a new shape stands among its neighbours, also right after one that its cue has raised above them", async () => {
  replaceDrawingScope(makeScope());
  const front = `<rect id="front"/>`;
  const grows = `<rect id="grows" width="9" height="9" data-velmora="scale(uid:grows)"/>`;
  const svg = await openScore(front);
  await save(svg, drawn(front), drawn(grows + front));
  await save(svg, "", drawn(`${grows}<rect id="new"/>${front}`));
  expect(Array.from(svg.querySelectorAll("rect"), ({ id }) => id)).toEqual(["new", "front", "grows"]);
});

test("a raised shape whose cue was saved otherwise stays below those drawn after it, also where performers have added theirs", async () => {
  replaceDrawingScope(makeScope());
  const [low, high] = ["low", "high"].map(
    (id) => `<rect id="${id}" width="9" height="9" data-velmora="scale(uid:${id})"/>`,
  );
  const svg = await openScore("");
  await save(svg, drawn(""), drawn(`${low}${high}`));
  svg.append(document.createElementNS(svg.namespaceURI, "g"));
  await save(svg, "", drawn(`${low?.replace("scale(", "scale(2, ")}${high}`));
  expect(Array.from(svg.querySelectorAll("rect, g:empty"), ({ id }) => id)).toEqual(["low", "high", ""]);
});

test("what a drawing declares with its first clone, and notes for its program, opens nothing anew", async () => {
  const svg = await openScore(LAYER);
  const clone = `<use id="clone" x:href="#a" inkscape:label="copy"/>`;
  const declared = `<svg id="svg5" inkscape:version="1" xmlns:inkscape="urn:n" xmlns:x="http://www.w3.org/1999/xlink" `;
  const now = drawn(LAYER + clone).replace("<svg ", declared);
  expect(await save(svg, drawn(LAYER), now)).not.toBeNull();
  expect(svg.id).toBe("score");
  const use = svg.querySelector("#clone");
  expect(use?.getAttributeNS("http://www.w3.org/1999/xlink", "href")).toBe("#a");
  expect(use?.getAttributeNS("urn:n", "label")).toBe("copy");
});

test("what reads names hears that a shape has got one, as a rehearsal mark does", async () => {
  const svg = await openScore(LAYER);
  const told = new Set<string>();
  const leave = onMoved(({ element }) => void told.add(element.id));
  const named = drawn(LAYER).replace('id="a"', 'id="a" inkscape:label="rehearsal_A"');
  await save(svg, drawn(LAYER), named.replace("<svg ", '<svg xmlns:inkscape="urn:n" '));
  leave();
  expect([...told]).toEqual(["a"]);
});
