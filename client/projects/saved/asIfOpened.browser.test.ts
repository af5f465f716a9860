import { expect, test } from "vitest";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { pass, testInOwnTime } from "../../animation/animationForTests.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { makeScope } from "../../core/scope.ts";
import "../../cues/controlXY/controlXY.ts";
import "../../cues/draw/draw.ts";
import "../../cues/image.ts";
import "../../cues/notation/notationCue.ts";
import "../../cues/o2p/o2p.ts";
import "../../cues/pinCues.ts";
import "../../cues/rotate/rotate.ts";
import "../../cues/scale/scale.ts";
import "../../cues/text/text.ts";
import "../../cues/trans/trans.ts";
import { onRegionEnd } from "../../engine/checkCueTriggers.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { assignCues } from "../../engine/scanCues.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { noteSource, sourceOf } from "../../score/drawingSource.ts";
import { expandDrawing } from "../../score/macros/expandDrawing.ts";
import { cueState } from "../../state/cueState.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { changeDrawing } from "./changeDrawing.ts";
import { compareDrawings } from "./compareDrawings.ts";

testInOwnTime();
defineCue("cueSynth", { fire: () => {} });

const drawn = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;

async function open(content: string): Promise<SVGSVGElement> {
  void reachMoment("another");
  replaceDrawingScope(makeScope());
  const svg = await openScore("");
  svg.innerHTML = content;
  noteSource(svg, { file: "score.svg", text: drawn(content) });
  await expandDrawing(svg);
  await assignCues(svg, cueState.cues);
  return svg;
}

async function save(svg: SVGSVGElement, content: string): Promise<void> {
  const source = sourceOf(svg)!;
  const changes = compareDrawings(readDrawing(source.text), readDrawing(drawn(content)))!;
  expect(await changeDrawing(svg, source, changes)).not.toBeNull();
}

/** Where all shapes are seen, in px, and what bears which name. */
async function look(svg: SVGSVGElement) {
  await pass(0.1);
  return [...svg.querySelectorAll("rect, circle, path, line, image, text")].map((shape) => {
    const { x, y, width, height } = shape.getBoundingClientRect();
    const uid = shape.getAttribute("data-anim-uid");
    const isItsOwn = velmoraAnimRegistry[uid ?? ""]?.el === shape;
    return `${shape.id || shape.localName} ${[x, y, width, height].map(Math.round)} ${uid} ${isItsOwn}`;
  });
}

const dot = (id: string, cue: string, more = "") =>
  `<circle id="${id}" cx="100" cy="20" r="8" data-velmora="${cue}" ${more}/>`;
const line = (id: string, d = "M300 50h200") => `<path id="${id}" d="${d}"/>`;
const box = (id: string, x: number, cue = "") =>
  `<rect id="${id}" x="${x}" y="30" width="60" height="40" ${cue && `data-velmora="${cue}"`}/>`;
const follower = box("follower", 400, "scale(sx:follow(fader.t, 1, 3), sy:1)");
const wheels = (...members: string[]) =>
  `<g id="wheels" data-velmora="propagate(rotate([\${1}]), irnd(10, 80))">${members.join("")}</g>`;
const boat = dot("boat", "o2p(path:river, start:0.5, dur:9000)");
const fader = dot("fader", "o2p(path:river, uid:fader, trig:touch, start:0.5)");
const turning = "rotate([30])";
const pad = "controlXY(uid:wind, touchpt:kite, launcher:false)";

test.each<[what: string, ...states: string[]]>([
  [
    "a line that gets its name with the cue",
    boat.replace(/ data-velmora=".*"/, "") + line("path12"),
    boat + line("river"),
  ],
  ["a line that gets the name that a cue has missed", boat + line("path12"), boat + line("river")],
  ["a line drawn otherwise", boat + fader + line("river"), boat + fader + line("river", "M100 80h90")],
  ["a line in a group", fader + line("river"), `${fader}<g transform="scale(0.5)">${line("river")}</g>`],
  ["a line put in place of another", boat + line("river"), `${boat}<line id="river" x1="50" x2="90"/>`],
  ["a fader whose line is gone", fader + line("river") + follower, fader + follower],
  ["a fader that is gone", fader + line("river") + follower, line("river") + follower],
  [
    "a fader that is gone and has turned a handle",
    fader.replace("trig:touch", "trig:touch, hmode:limited, handle:knob") + line("river") + box("knob", 100),
    line("river") + box("knob", 100),
  ],
  [
    "a group around the first of two faders with one name",
    ...["", "<g>"].map((group) => {
      const [one, copy] = ["one", "copy"].map((id) =>
        dot(id, "o2p(path:river, trig:touch, uid:fader, start:0.5)"),
      );
      return group + one + group.replace("<", "</") + copy + line("river");
    }),
  ],
  [
    "a shape hidden and shown",
    ...["", "display:none", ""].map((style) => dot("a", turning, `style="${style}"`)),
  ],
  [
    "a group with a shape less",
    `<g id="g" data-velmora="${turning}">${box("a", 100)}${box("b", 600)}</g>`,
    `<g id="g" data-velmora="${turning}">${box("a", 100)}</g>`,
  ],
  ["a moved staff", box("a", 100, "notation(pitches:'D4')"), box("a", 300, "notation(pitches:'D4')")],
  [
    "a moved picture on a turning shape",
    ...[100, 300].map((x) => box("a", x, `image(src:a.png) ${turning}`)),
  ],
  [
    "the moved goal of a group that turns, and in which something turns",
    ...[400, 700].map(
      (x) =>
        `<g id="g" data-velmora="trans(to:[goal], dur:90000) rotate(dur:90000)">${box("a", 100, turning)}${box("b", 300)}</g>${box("goal", x)}`,
    ),
  ],
  [
    "a new shape after a block",
    ...["", box("new", 300)].map(
      (more) => `<g id="reuse(sun)">${box("a", 50)}</g><rect id="use(sun)"/>${more}`,
    ),
  ],
  [
    "a new shape behind a pinned wheel",
    ...["", box("new", 300)].map((more) => box("a", 100, `pin(viewport:topleft) ${turning}`) + more),
  ],
  [
    "a moved pad",
    ...[100, 300].map((x) => `${box("a", x, pad)}<circle id="kite" cx="${x * 1.1}" cy="50" r="5"/>`),
  ],
  ["a pen put elsewhere", ...[100, 110].map((x) => box("a", x, "draw()"))],
  [
    "a pen on a fader whose line is put elsewhere",
    ...[50, 60].map(
      (y) =>
        `<g id="g" data-velmora="o2p(path:river, trig:touch)">${box("a", 300, "draw()")}</g>${line("river", `M300 ${y}h200`)}`,
    ),
  ],
  [
    "wheels with one more among them",
    wheels(box("a", 100), box("b", 300)),
    wheels(box("a", 100), box("c", 200), box("b", 300)),
  ],
  [
    "wheels in a group with another name",
    ...["wheels", "carts"].map((id) => wheels(box("a", 100)).replace("wheels", id)),
  ],
  [
    "a group before another that hands out nothing any more",
    ...["propagate(rotate([30]))", "rotate([30])"].map(
      (cue) => `<g id="first" data-velmora="${cue}">${box("b", 300)}</g>${wheels(box("a", 100))}`,
    ),
  ],
  [
    "a group before another",
    wheels(box("a", 100)),
    `<g data-velmora="propagate(${turning})">${box("b", 300)}</g>${wheels(box("a", 100))}`,
  ],
])("an open page is as if it had just opened: %s", async (_, first, ...saved) => {
  const svg = await open(first);
  await pass(0.1);
  for (const content of saved) await save(svg, content);
  const lived = await look(svg);
  expect(lived).toEqual(await look(await open(saved.at(-1)!)));
});

test("a text that the playhead has started goes on over its shape, wherever that is drawn by now and whatever it is called", async () => {
  const text = (x: number, id = "a") => box(id, x, "text(pick:[breathe], dur:60, target:self)");
  const svg = await open(text(100));
  play(50, 110);
  const placeOfText = async () => {
    await pass(0.1);
    const texts = [...document.querySelectorAll<HTMLElement>(".cue-text-overlay")];
    return texts.map(({ textContent, style }) => [textContent, Number.parseFloat(style.left)]);
  };
  const [[, left] = []] = await placeOfText();
  const renamed = text(300, "words");
  for (const saved of [text(300), renamed, `<g id="group">${renamed}</g>`]) {
    await save(svg, saved);
    expect(await placeOfText()).toEqual([["breathe", Number(left) + 100]]);
  }
});

test("a text that is being read stays as other shapes go, be they nameless as its own or copies of it", async () => {
  const text = (more: string) =>
    `<rect ${more} width="9" height="9" data-velmora="text(cycle:['breathe'], dur:600, uid:words)"/>`;
  const dot = `<circle r="8" data-velmora="${turning}"/>`;
  const svg = await open(dot + text('x="300"') + text('x="100"'));
  play(50, 110);
  await pass(0.1);
  const shown = document.querySelector(".cue-text-overlay");
  expect(shown?.textContent).toBe("breathe");
  await save(svg, text('x="300"') + text('x="100"'));
  await save(svg, text('x="100"'));
  await pass(0.1);
  expect(document.querySelector(".cue-text-overlay")).toBe(shown);
});

test("a sound that is moved ahead of the playhead falls silent, and one that stays under it goes on", async () => {
  const ended: string[] = [];
  const stopListening = onRegionEnd(({ element }) => void ended.push(element.id));
  const tones = (x: number) => box("a", x, "synth(uid:a)") + box("b", x / 10 + 90, "synth(uid:b)");
  const svg = await open(tones(100));
  play(50, 110);
  await save(svg, tones(300));
  play(125);
  expect(ended).toEqual(["a"]);
  stopListening();
});

test("a handle stays in the hand that holds it, and is where it was saved once that lets go", async () => {
  const state = (x: number, y: number) =>
    `${box("a", x, pad)}<circle id="kite" r="5"/><rect id="other" y="${y}"/>`;
  const svg = await open(state(0, 0));
  const seen = () =>
    ["#a", "#other"].map((id) => svg.querySelector(id)!.getAttribute(id === "#a" ? "x" : "y"));
  dispatchEvent(new PointerEvent("pointerdown", { buttons: 1 }));
  await save(svg, state(0, 5));
  expect(seen()).toEqual(["0", "5"]);
  const saving = save(svg, state(7, 5));
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(seen()).toEqual(["0", "5"]);
  dispatchEvent(new PointerEvent("pointerup"));
  await pass(1);
  await saving;
  expect(seen()).toEqual(["7", "5"]);
});
