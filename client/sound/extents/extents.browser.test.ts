/*
 * Opens small scores in a real browser page and checks the region in which a cue sounds, together
 * with the dashed line that shows its extent. Playhead, pointer and frame clock are moved by hand;
 * then the line's attributes, or the beginnings and endings gathered in `heard`, are compared. Two
 * scales meet here: extents and line attributes count in units of the element's parent, the
 * playhead in units of the score. The list, the editor's flag and the transport's speed outlive a
 * single test, so each is set back after use.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { announce } from "../../core/windowEvents.ts";
import { onRegionEnd } from "../../engine/checkCueTriggers.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { updateCueElement } from "../../engine/registerCue.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { cueEditor } from "../../state/cueEditor.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import { getDslExtentMarkup } from "./extents.ts";
import "../soundCues.ts";

const heard: string[] = [];
// Firing a synth cue only adds a word here, so the order of beginnings and endings can be compared
// as one list.
defineCue("cueSynth", { fire: () => heard.push("begins") });
onRegionEnd(() => heard.push("ends"));
beforeEach(() => {
  heard.length = 0;
});
afterEach(() => {
  cueEditor.dslInspectorActive = false;
});

/** An element from 100 to 150 of the score, in a group that doubles its units. */
async function draw(text: string, beside = ""): Promise<Element> {
  // In its parent's units the element runs from 50 to 75. An extent counts from its left edge, so
  // extent:100 ends at 50 + 100 = 150, which is 300 on the score.
  const cue = `<rect id="bell" x="50" width="25" height="20" data-velmora="${text}"/>`;
  return (await openScore(`<g transform="scale(2)">${beside}${cue}</g>`)).querySelector("#bell")!;
}

const lines = () => [...document.querySelectorAll(".dsl-extent-line")];
/**
 * A group holds two lines, the dashed one and the one to drag, so one extent gives two equal
 * numbers.
 */
const ends = () =>
  [...document.querySelectorAll(".dsl-extent-line line")].map((line) => Number(line.getAttribute("x2")));

test("an extent widens the region and is shown, until the cue names none", async () => {
  const element = await draw("synth(freq:440, extent:100)");
  expect([ends(), lines()[0]?.parentNode]).toEqual([[150, 150], element.parentNode]);
  // The region ends at 300 on the score: at 299 the cue still sounds, though its element ended at
  // 150.
  play(90, 200, 299);
  expect(heard).toEqual(["begins"]);
  play(301);
  expect(heard).toEqual(["begins", "ends"]);
  // A negative extent counts as none: the line goes, and the region ends with the element at 150
  // again.
  updateCueElement(element, "synth(freq:440, extent:-3)");
  expect(lines()).toEqual([]);
  jump(90);
  play(149, 151);
  expect(heard).toEqual(["begins", "ends", "begins", "ends"]);
});

test("the line that a score file holds is taken over, and foreign groups are left alone", async () => {
  await draw("synth(freq:440, extent:100)");
  const markup = getDslExtentMarkup(document.querySelector("#bell")!)!;
  expect(markup).toMatch(
    /^<g class="dsl-extent-line" pointer-events="none" id="dsl-extent-bell" data-extent-for="bell">/,
  );
  expect(markup.match(/<\w+/g)).toEqual(["<g", "<line", "<line"]);
  // The held line was baked for 100. Taken over, it is moved to 50 + 60 = 110, and no second one
  // is drawn.
  await draw("synth(freq:440, extent:60)", markup);
  expect([lines().length, ends()]).toEqual([1, [110, 110]]);
  await openScore(
    `<g><g class="velmora-anim">${markup}<rect id="bell" width="9" height="9" data-velmora="synth(freq:440, extent:60)"/></g></g>`,
  );
  expect(lines()).toHaveLength(1);
  // One child more and the group no longer passes for a baked line, despite its class and id. It
  // stays, and a new line is drawn beside it.
  await draw("synth(freq:440, extent:60)", markup.replace("</g>", "<path/></g>"));
  expect(lines()).toHaveLength(2);
});

test.each([
  ["further out", 200, 150],
  ["back to the element", 80, null],
])("in the cue editor the end is dragged: %s", async (_, unit, extent) => {
  const element = await draw("synth(freq:440, extent:100)");
  const changes: unknown[] = [];
  const listen = (event: Event) => changes.push((event as CustomEvent).detail);
  addEventListener("velmora:dsl-extent-changed", listen);
  const handle = document.querySelector(".dsl-extent-hit")!;
  // The score is shown at half its size, and the group doubles it again.
  const clientX = element.parentElement!.closest("svg")!.getBoundingClientRect().left + unit;
  // Only the press goes to the handle; the moves and the release are sent to the window. Half size
  // times two makes one pixel one parent unit, so 200 gives an extent of 200 - 50 = 150. At 80 the
  // pointer is 5 units past the element's right edge, which still counts as back on it.
  const drag = () => {
    handle.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
    for (const type of ["pointermove", "pointerup"]) dispatchEvent(new PointerEvent(type, { clientX }));
  };
  drag();
  expect(changes).toEqual([]);
  cueEditor.dslInspectorActive = true;
  drag();
  expect(changes).toEqual([{ element, extent }]);
  expect(lines()).toHaveLength(extent ? 1 : 0);
  removeEventListener("velmora:dsl-extent-changed", listen);
});

test("the dashes move while any voice of the cue sounds, and the other way in backward play", async () => {
  await draw("synth(freq:440, uid:bass, extent:100)");
  const offset = () =>
    Number(document.querySelector(".dsl-extent-line line")!.getAttribute("stroke-dashoffset"));
  const say = (uid: string, state: string) => announce("velmora:audio", { uid, state });
  let now = performance.now();
  const moved = async () => {
    const before = offset();
    now += 100;
    await runFrame(now);
    return Math.sign(offset() - before);
  };
  // The first frame only gives the clock a starting point for later steps.
  await moved();
  say("bass__1", "play");
  say("bass__2", "play");
  say("bassoon", "play");
  // The offset runs on even while nothing sounds, so the first sounding frame may jump to it. The
  // direction is read from the frame after.
  await moved();
  expect(await moved()).toBe(-1);
  // One voice is left, so the dashes go on, now backward.
  say("bass__1", "stop");
  transport.speedMultiplier = -1;
  expect(await moved()).toBe(1);
  transport.speedMultiplier = 1;
  say("bass__2", "stop");
  // With the last voice gone the offset returns to 0 and stays there, although "bassoon" still
  // plays: it merely begins with the same letters.
  expect([await moved(), offset()]).toEqual([0, 0]);
});

test("the line goes where its element is carried", async () => {
  const element = await draw("synth(freq:440, extent:100)");
  element.setAttribute("transform", "translate(30, 10)");
  tellMoved({ element });
  // Being told of a move only marks the element; its line is placed in the next frame.
  await runFrame(0);
  const line = document.querySelector(".dsl-extent-line line")!;
  // Carried by 30 and 10, the element's right edge is at 75 + 30 = 105, its middle at 10 + 20 / 2
  // = 20, and the extent ends at 80 + 100 = 180.
  expect(["x1", "y1", "x2"].map((side) => Number(line.getAttribute(side)))).toEqual([105, 20, 180]);
});

test("the line is seen as long as its element is, also the one that a score file holds", async () => {
  const cue = "synth(freq:440, extent:100)";
  const markup = getDslExtentMarkup(await draw(cue))!;
  for (const held of ["", markup]) {
    await openScore(
      `${held}<rect id="bell" width="25" height="20" data-velmora="${cue}" style="display:none"/>`,
    );
    const element = document.getElementById("bell")!;
    const seen: number[] = [];
    for (const display of ["none", "", "none", ""]) {
      element.style.display = display;
      // The first round tells nothing, so it shows what opening the score alone has left.
      if (seen.length > 0) tellMoved({ element });
      await runFrame(0);
      seen.push(lines().filter((line) => line.getBoundingClientRect().width > 0).length);
    }
    expect(seen).toEqual([0, 1, 0, 1]);
  }
});

test("the line that a score file holds comes with its layer, whoever shows that", async () => {
  const markup = getDslExtentMarkup(await draw("synth(freq:440, extent:100)"))!;
  const cue = `<rect id="bell" width="25" height="20" data-velmora="synth(freq:440, extent:100)"/>`;
  await openScore(`<g id="later" style="display:none">${markup}${cue}</g>`);
  // Neither a move is told nor a frame run: the held line must not have been hidden by itself
  // while its layer was.
  document.getElementById("later")!.style.display = "";
  expect(lines()[0]!.getBoundingClientRect().width).toBeGreaterThan(0);
});
