import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { writeMessage } from "../../common/messages.ts";
import { runFrame } from "../core/frame.ts";
import { openLineForTests } from "../core/openLineForTests.ts";
import { handleSocketMessage } from "../core/room.ts";
import { makeScope } from "../core/scope.ts";
import { defineCue } from "../engine/defineCue.ts";
import { jumpToCueId } from "../engine/jumpToCueId.ts";
import { tellMoved } from "../score/movedElements.ts";
import { geometry, rescaleScore } from "../state/geometry.ts";
import { project, replaceDrawingScope } from "../state/project.ts";
import { reachMoment } from "../state/projectLife.ts";
import { ownTransport as transport } from "../state/transport.ts";
import { forgetScoreSize } from "../transport/jumps/placement.ts";
import { relocate } from "../transport/jumps/relocate.ts";
import { slide } from "../transport/jumps/slide.ts";
import { jumpToRehearsalMark } from "../transport/jumps/transportNav.ts";
import { releasePin } from "../transport/pins/cuePin.ts";
import { screenPinCount } from "../transport/pins/screenPins.ts";
import "./pinCues.ts";
import { updateCueElement } from "../engine/registerCue.ts";
import { openScore, play } from "../engine/scoreForTests.ts";

openLineForTests();
beforeEach(() => {
  replaceDrawingScope(makeScope());
  transport.isPlaying = true;
});
afterEach(() => {
  transport.isPlaying = false;
});

/** Left, top and width in the score's window, in px. */
function onScreen(element: Element): number[] {
  const { left, top, width } = element.getBoundingClientRect();
  const window = geometry.scoreContainer!.getBoundingClientRect();
  return [left - window.left, top - window.top, width].map((px) => Math.round(px * 10) / 10);
}

test.each([
  ["rightwards", false, (x: number) => x],
  ["leftwards", true, (x: number) => 1000 - x],
])("a score read %s holds an element at its edge until the release comes", async (_, reversed, along) => {
  const svg = await openScore(
    `<g transform="scale(2)">
      <rect id="box" data-velmora="pin(edge:start, glide:0, until:'go&quot;]')" x="${along(300) / 2 - 10}" width="20" height="10"/>
    </g>
    <rect id='go"]' x="${along(500) - 5}" width="10" height="10"/>`,
    { scrollReversed: reversed },
  );
  const box = svg.querySelector("#box")!;
  const [atEdge, step] = reversed ? [256, 10] : [24, -10];
  play(along(290), along(310), along(400));
  expect(onScreen(box)).toEqual([atEdge, expect.any(Number), 20]);
  play(along(499));
  expect(onScreen(box)[0]).toBe(atEdge);
  expect(box.closest("[data-pin-held]")).not.toBeNull();

  play(along(499), along(501));
  const before = onScreen(box)[0]!;
  play(along(521));
  expect(onScreen(box)[0]).toBeCloseTo(before + step);
  play(along(700));
  expect(box.closest("[transform^=translate]")).toBeNull();
});

test("what stands in a held element fires where it was drawn", async () => {
  const fired = vi.fn();
  defineCue("cueText", { fire: fired });
  await openScore(`<g data-velmora="pin(edge:end, glide:0)"><rect x="295" width="10" height="10"/>
    <rect data-velmora="text(pick:a)" x="400" width="10" height="10"/></g>`);
  play(345, 360, 380, 390);
  expect(fired).not.toHaveBeenCalled();
  play(401, 411, 600, 900);
  expect(fired).toHaveBeenCalledTimes(1);
});

test.each(['data-velmora="stop(uid:other) text(uid:go)"', 'data-name="go"'])(
  "a part drawn to another length holds its elements as long as the others do, until %s",
  async (named) => {
    const svg = await openScore(`<rect id="box" data-velmora="pin(until:go)" x="290" width="20" height="10"/>
    <rect ${named} x="495" width="10" height="10"/>`);
    const middle = () => onScreen(svg.querySelector("#box")!)[0]! + 5;
    play(290, 310, 400);
    expect(middle()).toBe(150);
    rescaleScore({ scoreWidth: 2000, drawn: null });
    forgetScoreSize();
    play(810, 990);
    expect(middle()).toBe(150);
    play(1010, 1050);
    expect(middle()).toBeLessThan(150);
  },
);

test.each([
  ["rightwards", false, 290],
  ["leftwards", true, 310],
])("a jump in a score read %s goes to where a held cue was drawn", async (_, scrollReversed, meeting) => {
  await openScore(
    `<g data-velmora="pin(99)"><rect id="box" data-velmora="text(pick:a)" x="290" width="20" height="10"/>
      <rect id="plain" x="290" width="20" height="10"/></g>`,
    { scrollReversed },
  );
  const ways = [
    () => jumpToCueId("text(pick:a)"),
    () => jumpToCueId("plain"),
    () => jumpToRehearsalMark("plain"),
  ];
  const landings = ways.map((jump) => {
    play(300, scrollReversed ? 100 : 600);
    jump();
    return Math.round(transport.playheadX);
  });
  expect(landings).toEqual([meeting, meeting, 300]);
});

test("a release that comes before its pin skips the hold, each time", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const svg = await openScore(`<rect data-velmora="pin(release:box)" x="95" width="10" height="10"/>
    <rect id="box" data-velmora="pin(5)" x="295" width="10" height="10"/>`);
  const isHeld = () => svg.querySelector("[data-pin-held]") !== null;
  play(90, 110, 310);
  expect([isHeld(), warn.mock.calls.join()]).toEqual([
    false,
    expect.stringContaining("uid=box: 1 not held yet"),
  ]);
  play(90, 110, 310);
  expect(isHeld()).toBe(false);
  // A jump past both is no mistake of the score.
  play(310, 200, 90);
  transport.isPlaying = false;
  play(500, 150);
  expect(warn).toHaveBeenCalledTimes(2);
  vi.restoreAllMocks();
});

test("an element on the screen keeps its place and size, whatever the score does", async () => {
  const svg = await openScore(
    `<g transform="translate(30 10) rotate(90)">
      <rect id="title" data-velmora="pin(viewport:topright, size:20, opacity:0.5)" x="500" width="20" height="40"/>
    </g>`,
  );
  const title = svg.querySelector("#title")!;
  await runFrame(0);
  const place = [216, 24, 60];
  expect(onScreen(title)).toEqual(place);
  svg.style.width = "1500px";
  svg.style.height = "150px";
  geometry.scoreZoomPan = 40;
  forgetScoreSize();
  play(300, 310);
  expect(onScreen(title)).toEqual(place);
  relocate({ x: 150, cause: "rewind" });
  await runFrame(0);
  expect(onScreen(title)).toEqual(place);
});

test("what is pinned to the screen keeps clear of the bars while they are there", async () => {
  const svg = await openScore(
    ["top", "bottom", "center"]
      .map((at) => `<rect id="${at}" data-velmora="pin(viewport:${at}, size:actual)" width="9" height="10"/>`)
      .join(""),
  );
  const tops = async () => {
    await runFrame(0);
    return ["top", "bottom", "center"].map((id) => onScreen(svg.querySelector(`#${id}`)!)[1]);
  };
  const bar = (id: string, side: string, height: number) =>
    `<div id="${id}" style="position: fixed; ${side}: 0; width: 9px; height: ${height}px"></div>`;
  document.body.insertAdjacentHTML("beforeend", bar("top-bar", "top", 40) + bar("controls", "bottom", 100));
  expect(await tops()).toEqual([64, 300 - 100 - 24 - 10, 115]);
  for (const id of ["top-bar", "controls"]) document.getElementById(id)!.style.display = "none";
  expect(await tops()).toEqual([24, 300 - 24 - 10, 145]);
});

test("what is held stands still while the score slides", async () => {
  const svg = await openScore(`<g transform="rotate(90 300 50)">
      <rect id="box" data-velmora="pin(99)" x="290" y="40" width="20" height="20"/>
    </g>
    <rect id="title" data-velmora="pin(viewport:top, size:20)" width="40" height="20"/>`);
  const places = () => ["#box", "#title"].map((id) => onScreen(svg.querySelector(id)!));
  await runFrame(0);
  play(290, 320);
  const before = places();
  slide(() => relocate({ x: 400, cause: "scrub" }), 80);
  for (const animation of document.getAnimations()) {
    animation.pause();
    animation.currentTime = 20;
  }
  expect(onScreen(svg)[0]).not.toBe(-50);
  expect(places()).toEqual(before);
});

test("another cue's pin lets go by the cue's uid, and follows the cue when it is edited", async () => {
  const svg = await openScore(
    `<rect id="r1" data-velmora="text(pick:a, uid:words, pin:30)" x="100" width="20" height="20"/>`,
  );
  const element = svg.querySelector("#r1")!;
  play(90, 115);
  expect(releasePin("words")).toBe(1);
  updateCueElement(element, "text(pick:a)");
  expect(element.parentElement).toBe(svg);
  expect(releasePin("words")).toBe(0);
});

test("a pin on a hidden layer holds once it is shown", async () => {
  const svg = await openScore(
    `<g display="none"><rect id="box" data-velmora="pin(99)" x="295" width="10" height="10"/></g>`,
  );
  const layer = svg.querySelector("g")!;
  play(310, 400);
  expect(svg.querySelector("[data-pin-held]")).toBeNull();
  relocate({ x: 0, cause: "rewind" });
  layer.removeAttribute("display");
  tellMoved({ element: layer });
  play(290, 310, 400);
  expect(svg.querySelector("[data-pin-held] #box")).not.toBeNull();
});

test("who comes during a hold lets go with the others, and holds nothing that they have let go", async () => {
  const svg = await openScore(`<rect id="box" data-velmora="pin(5)" x="95" width="10" height="10"/>
    <rect id="pad" data-velmora="pin(5)" x="95" width="10" height="10"/>`);
  const held = () => Array.from(svg.querySelectorAll("[data-pin-held] > *"), ({ id }) => id);
  const now = performance.now();
  handleSocketMessage(writeMessage("time_pong", { t0: now, serverNow: now }));
  project.currentProject = "piece";
  await reachMoment("playable");
  play(90, 110);
  expect(held()).toEqual(["box", "pad"]);
  const cues = [
    { kind: "pin", element: "box", since: now - 4950 },
    { kind: "pin", element: "pad", since: now - 5000, shift: 4, isOver: true },
  ];
  handleSocketMessage(writeMessage("standing_cues", { project: "piece", cues }));
  expect(held()).toEqual(["box"]);
  await vi.waitFor(() => {
    play(transport.playheadX + 1);
    expect(held()).toEqual([]);
  });
});

test("the next score begins without pins", async () => {
  await openScore(`<rect data-velmora="pin(uid:a)" width="9" height="9"/>
    <rect data-velmora="pin(viewport:middle)" width="9" height="9"/>`);
  expect([screenPinCount(), releasePin("a")]).toEqual([1, 1]);
  replaceDrawingScope(makeScope());
  expect([screenPinCount(), releasePin("a")]).toEqual([0, 0]);
});
