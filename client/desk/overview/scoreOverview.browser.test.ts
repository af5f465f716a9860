/*
 * Tries the overview strip on small scores, with real styles, sizes and pointer events. One strip
 * is set up for all tests and its module keeps its state between them, so the hooks put back the
 * live mode, the transport lock, the stored choice and the project. Tests that need a picture
 * first go through `show`, which opens a score and runs frames until the strip is drawn; gestures
 * go through `press` and are judged by the playhead or the pan.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { getPan, setZoom } from "../../score/scoreZoom.ts";
import { modes } from "../../state/modes.ts";
import { holdPreferences } from "../../state/preferences.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { scrollToPlayheadVisual } from "../../transport/jumps/placement.ts";
import { initScoreOverview, setScoreOverviewLive, setScoreOverviewVisible } from "./scoreOverview.ts";

const strip = () => document.getElementById("score-overview")!;
/**
 * Without options this looks at `display` and not at `visibility`, so a strip that is `empty` for
 * want of a score still counts as shown.
 */
const shown = () => strip().checkVisibility();

let root: HTMLElement;
beforeAll(() => {
  initScoreOverview("W");
  root = strip();
});
beforeEach(() => {
  localStorage.clear();
  // The name becomes part of the storage key, and the strip draws nothing unless the project
  // counts as loaded.
  Object.assign(project, { currentProject: "tide", _projectLoaded: true });
});
afterEach(() => {
  // Leaving live mode also empties the picture, so the next test starts from a fresh copy.
  setScoreOverviewLive(false);
  modes.transportControlsDisabled = false;
});

async function show(drawing: string): Promise<void> {
  await openScore(drawing);
  document.body.append(root);
  setScoreOverviewVisible(true, { persist: false });
  scrollToPlayheadVisual();
  // Its size comes with a frame of the browser.
  await vi.waitFor(async () => {
    // The strip learns its size from a ResizeObserver, and until then a frame measures nothing and
    // leaves it empty. So frames are run again until one sets a viewBox.
    await runFrame(performance.now());
    expect(root.querySelector("svg")!.viewBox.baseVal.width).toBeGreaterThan(0);
  });
}

/**
 * Two layers: one has an id, the other none, so that live mode has to find a name for it.
 */
const LAYERS = `<style>.faint { opacity: 0.5 }</style>
  <g id="bells" style="opacity: 0.25"><rect id="bell" data-velmora="fade(to:0)" data-velmora-uid="b" width="9" height="9"
    style="display: none; fill: red; opacity: 0"/><circle r="3" style="opacity: 0.4"/></g>
  <g style="display: none"><text id="secret">x</text></g>`;

test("the strip shows the layers as they were drawn, and nothing in it has the name of something else", async () => {
  await show(LAYERS);
  const [bells, secret] = root.querySelectorAll<SVGGElement>("svg > g > g");
  expect(root.querySelector("[id], [data-velmora], [data-velmora-uid], style")).toBeNull();
  // The rect with a cue loses its `display` and `opacity` but keeps its fill; the circle without
  // one keeps its 0.4.
  expect(bells!.querySelector("rect")!.getAttribute("style")).toBe("fill: red;");
  expect([bells!.style.opacity, bells!.querySelector("circle")!.style.opacity]).toEqual(["", "0.4"]);
  expect(secret!.style.display).toBe("none");
});

test("live, it shows the score's own layers", async () => {
  await show(LAYERS);
  expect(setScoreOverviewLive()).toBe(true);
  // The switch to live has emptied the picture, and only the next frame fills it again.
  await runFrame(performance.now());
  const shownLayers = Array.from(root.querySelectorAll("use"), (use) => use.getAttribute("href"));
  expect(shownLayers).toEqual(["#bells", "#ov-src-1"]);
});

test.each([
  [null, true, true],
  [null, "true", false],
  [null, undefined, false],
  ["0", true, false],
  ["1", false, true],
])("chosen here: %s, preferred by the project: %s", (chosen, showScoreOverview, isShown) => {
  if (chosen) localStorage.setItem("velmora.overview.tide", chosen);
  // The project's wish counts only when it is exactly `true`, so the text "true" shows nothing. A
  // choice stored on this device goes first: "0" hides the strip against a `true`.
  holdPreferences({ showScoreOverview });
  expect(shown()).toBe(isShown);
  expect(localStorage.getItem("velmora.overview.tide")).toBe(chosen);
});

test("a score's button shows and hides it as the key does", async () => {
  await show("");
  // Only the style is touched here, as by an outside button. The class `on` follows through a
  // MutationObserver, hence the waiting.
  root.style.display = "none";
  await vi.waitFor(() => expect(root.classList.contains("on")).toBe(false));
  root.style.display = "";
  await vi.waitFor(() => expect(root.classList.contains("on")).toBe(true));
});

/** Presses the strip `from` px beside its middle, and lets go after `way` px. */
function press(from: number, way: readonly [x: number, y: number] = [0, 0], end = "pointerup"): void {
  const { left, top, width, height } = root.getBoundingClientRect();
  // The playhead stands in the middle, so `from` is also the distance from the music.
  const [x, y] = [left + width / 2 + from, top + height / 2];
  const tell = (type: string, clientX: number, clientY: number) =>
    root.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, clientX, clientY }));
  tell("pointerdown", x, y);
  tell("pointermove", x + way[0], y + way[1]);
  tell(end, x + way[0], y + way[1]);
}

test("a tap takes the music there, a drag moves it along", async () => {
  await show("");
  // 100 world units across fill the strip.
  const perPx = 100 / root.clientHeight;
  press(140);
  expect(transport.playheadX).toBeCloseTo(140 * perPx, 0);
  // Starts on the playhead and goes 70 px on, so the 140 px of the tap before become 210. With a
  // strip 100 px high, a pixel would be one unit.
  press(0, [70, 0]);
  expect(transport.playheadX).toBeCloseTo(210 * perPx, 0);
  // A cancelled press is no tap: the playhead stays at 210 px.
  press(140, [0, 0], "pointercancel");
  expect(transport.playheadX).toBeCloseTo(210 * perPx, 0);
  modes.transportControlsDisabled = true;
  press(-140);
  expect(transport.playheadX).toBeCloseTo(210 * perPx, 0);
});

test("across, a score moves only as far as the window leaves some of it out", async () => {
  await show("");
  setZoom(1, { pan: 0 });
  // In a horizontal strip, 40 px down is a movement across the score.
  press(0, [0, 40]);
  expect(getPan()).toBe(0);
});
