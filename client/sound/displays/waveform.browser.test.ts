import { expect, test } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { registerSingleCue, unregisterSingleCue } from "../../engine/registerCue.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { isSounding } from "../../engine/sounds.ts";
import "../../cues/audio/audio.ts";
import { audioBufferCache } from "../buffers/audioFiles.ts";
import "../soundCues.ts";
import { setAllWaveformLabelsVisible } from "./waveform.ts";

const tone = new AudioBuffer({ length: 48_000, sampleRate: 48_000 });
tone.getChannelData(0).fill(0.5);

async function open(drawing: string): Promise<SVGSVGElement> {
  audioBufferCache.set("tone.wav", tone);
  const svg = await openScore(drawing);
  await runFrame(performance.now());
  return svg;
}

const shownOn = (svg: Element) =>
  Array.from(svg.querySelectorAll(".velmora-waveform"), (group) => group.previousElementSibling?.id);

/** Within a pixel, since the border has a width. */
function expectSamePlace(one: Element, other: Element): void {
  const [a, b] = [one.getBoundingClientRect(), other.getBoundingClientRect()];
  for (const side of ["left", "top", "right", "bottom"] as const)
    expect(Math.abs(a[side] - b[side])).toBeLessThan(1);
}

test("each cue shows its sound right over its element, and both move together", async () => {
  const svg = await open(`
    <g transform="scale(2)"><rect id="a" x="50" y="5" width="100" height="30" data-velmora="audio(src:tone)"/></g>
    <rect id="b" x="500" width="50" height="20" transform="rotate(10)" data-velmora="audio(src:tone)"/>
    <circle data-velmora="audio(src:tone, uid:c, waveform:field)"/><rect id="field" width="90" height="40"/>
    <circle data-velmora="audio(src:tone, uid:d, waveform:none)"/>`);
  expect(shownOn(svg)).toEqual(["a", "b", "field"]);
  const [, b] = svg.querySelectorAll(".velmora-waveform");
  for (const transform of ["rotate(10)", "translate(90, 5) scale(2)"]) {
    svg.querySelector("#b")!.setAttribute("transform", transform);
    await Promise.resolve();
    expectSamePlace(b!.querySelector("rect")!, svg.querySelector("#b")!);
  }
});

test("a picture goes with its own cue alone", async () => {
  const svg = await open(`
    <rect id="one" width="50" height="20" data-velmora="audio(src:tone, uid:bell1)"/>
    <rect id="ten" x="90" width="50" height="20" data-velmora="audio(src:tone, uid:bell10)"/>`);
  unregisterSingleCue(svg.querySelector("#one"));
  await runFrame(performance.now());
  expect(shownOn(svg)).toEqual(["ten"]);
});

test("a sound keeps its colour when its cue is read anew", async () => {
  const svg = await open('<rect id="a" width="50" height="20" data-velmora="audio(src:tone)"/>');
  const color = () => svg.querySelector<SVGElement>(".velmora-waveform polyline")!.style.stroke;
  const before = color();
  registerSingleCue(svg.querySelector("#a"));
  await runFrame(performance.now());
  expect(color()).toBe(before);
});

test("a click on the picture plays the cue, also where its element is not painted", async () => {
  const svg = await open(`<rect width="90" height="90" fill="none" data-velmora="audio(src:tone, poly:2)"/>`);
  const { left, top } = svg.getBoundingClientRect();
  const hit = document.elementFromPoint(left + 20, top + 20)!;
  for (const type of ["pointerdown", "pointerup"])
    hit.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1 }));
  expect(isSounding("tone")).toBe(true);
});

test("what is said of a sound takes its room from the contours, and leaves some to them", async () => {
  const svg = await open(`<rect id="a" width="300" height="90" data-velmora="audio(src:tone, amp:0.5)"/>`);
  const height = () => svg.querySelector("polyline")!.getBoundingClientRect().top;
  const before = height();
  setAllWaveformLabelsVisible(true);
  await runFrame(performance.now());
  const texts = () => Array.from(svg.querySelectorAll("text"), ({ textContent }) => textContent);
  expect(texts()).toEqual(["tone.wav", "amp:0.5"]);
  expect(height()).toBeGreaterThan(before);
  setAllWaveformLabelsVisible(false);
  await runFrame(performance.now());
  expect(height()).toBe(before);
  expect(texts()).toEqual(["tone.wav"]);
});

test("on what is no box of its own, a picture lies beneath the drawing, without a frame", async () => {
  const svg = await open(`
    <text id="word" y="80" font-size="40" data-velmora="audio(src:tone, uid:a)">Bells</text>
    <line id="line" x1="200" x2="400" y1="50" y2="50" data-velmora="audio(src:tone, uid:b)"/>
    <rect id="box" x="500" width="90" height="90" data-velmora="audio(src:tone, uid:c)"/>`);
  const pictures = Array.from(svg.querySelectorAll<SVGElement>(".velmora-waveform"), (picture) => [
    (picture.nextElementSibling ?? picture.previousElementSibling)?.id,
    picture.style.opacity,
    picture.querySelector("rect")!.style.stroke,
  ]);
  expect(pictures).toEqual([
    ["word", "0.5", "none"],
    ["line", "0.5", "none"],
    ["box", "1", "rgb(0, 0, 0)"],
  ]);
});

test("the contour of a steady tone lies within the frame", async () => {
  const svg = await open(`<rect width="300" height="90" data-velmora="audio(src:tone)"/>`);
  const [line, frame] = ["polyline", ".velmora-waveform rect"].map((part) =>
    svg.querySelector(part)!.getBoundingClientRect(),
  );
  expect(line!.top).toBeGreaterThan(frame!.top + 1);
});

test("what is written on a shape that is painted dark is light", async () => {
  const svg = await open(`
    <rect fill="#123" width="300" height="90" data-velmora="audio(src:tone, uid:a)"/>
    <rect fill="none" width="300" height="90" data-velmora="audio(src:tone, uid:b)"/>
    <text y="80" data-velmora="audio(src:tone, uid:c)">Bells</text>`);
  const pictures = [...svg.querySelectorAll(".velmora-waveform")];
  expect(pictures.map(({ classList }) => classList.contains("is-on-dark"))).toEqual([true, false, false]);
});
