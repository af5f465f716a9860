import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { wireActionButtons } from "../../desk/actions/actionButton.ts";
import { VIEW } from "../../desk/actions/view.ts";
import { menuState } from "../../state/menuState.ts";
import { modes } from "../../state/modes.ts";
import { holdPreferences } from "../../state/preferences.ts";
import { marks } from "../../state/rehearsalMarks.ts";
import { transport } from "../../state/transport.ts";
import { setGestureZonesVisible, toggleGestureZones } from "../gestures/gestureZonesOverlay.ts";
import { relocate } from "../jumps/relocate.ts";
import { setPlaying } from "../playState.ts";
import { watchForBars } from "./revealBars.ts";
import { initBars } from "./transportUI.ts";

const byId = (id: string) => document.getElementById(id)!;
const shown = () => ["top-bar", "controls"].filter((id) => !byId(id).classList.contains("dismissed"));

beforeAll(() => {
  document.body.innerHTML = `
    <div id="scoreContainer" style="position: fixed; inset: 0"><p>the score</p></div>
    <div id="playhead"></div><div id="playzone"></div>
    <div id="top-bar"><button id="pin-topbar"></button></div>
    <div id="controls"><button id="pin-controls"></button><button id="playhead-toggle-button"></button>
      <span id="play-icon"></span></div>`;
  initBars();
  watchForBars();
  wireActionButtons([VIEW.playhead, VIEW.pinTopBar, VIEW.pinControls]);
});
beforeEach(() => {
  menuState.__velmoraMenuActive = modes.audioObjectEditMode = false;
  setPlaying(false, "project");
  holdPreferences({ pinControls: false, pinTopbar: false });
});

test("unpinned bars go when the music begins, but for one that is in use", () => {
  holdPreferences({ pinControls: true, pinTopbar: true });
  setPlaying(true, "performer");
  expect(shown()).toEqual(["top-bar", "controls"]);

  byId("pin-controls").click();
  expect(shown()).toEqual(["top-bar"]);
  byId("pin-controls").click();
  expect(shown()).toEqual(["top-bar", "controls"]);

  modes.audioObjectEditMode = true;
  holdPreferences({ pinControls: false, pinTopbar: false });
  expect(shown()).toEqual(["top-bar"]);
  expect(byId("pin-topbar").classList.contains("active")).toBe(false);
});

/** Taps by fingers that come down at `y`, as shares of the window's height, and go `travel` px further. */
function tap(y: number, { fingers = 1, travel = 0, at = 0 } = {}): void {
  for (const [type, moved] of [
    ["pointerdown", 0],
    ["pointerup", travel],
  ] as const) {
    for (let pointerId = 1; pointerId <= fingers; pointerId++) {
      const place = { clientX: 100 + moved, clientY: y * innerHeight };
      const event = new PointerEvent(type, { ...place, pointerId, pointerType: "touch", bubbles: true });
      Object.defineProperty(event, "timeStamp", { value: at });
      byId("scoreContainer").firstElementChild!.dispatchEvent(event);
    }
  }
}

test.each([
  ["at the top", 0.1, {}, ["top-bar"]],
  ["at the bottom", 0.9, {}, ["controls"]],
  ["in the middle", 0.5, {}, []],
  ["by two fingers", 0.1, { fingers: 2 }, []],
  ["that is a scroll", 0.1, { travel: 21 }, []],
])("a double tap %s", (_, y, how, bars) => {
  const start = performance.now() + 10_000;
  tap(y, { ...how, at: start });
  tap(y, { ...how, at: start + 200 });
  expect(shown()).toEqual(bars);
});

test("a double click brings a bar back, unless it is a finger's", () => {
  const doubleClick = () =>
    byId("scoreContainer").dispatchEvent(new MouseEvent("dblclick", { clientY: 5, bubbles: true }));
  tap(0.5);
  doubleClick();
  expect(shown()).toEqual([]);
  byId("scoreContainer").dispatchEvent(
    new PointerEvent("pointerdown", { pointerType: "mouse", bubbles: true }),
  );
  doubleClick();
  expect(shown()).toEqual(["top-bar"]);
});

test("a double click at the side goes to the next mark, but for one of a drawing tool", () => {
  const doubleClick = () => {
    const place = { clientX: innerWidth - 5, clientY: innerHeight / 2, bubbles: true };
    byId("scoreContainer").dispatchEvent(new PointerEvent("pointerdown", { ...place, pointerType: "mouse" }));
    byId("scoreContainer").dispatchEvent(new MouseEvent("dblclick", place));
    return transport.playheadX;
  };
  Object.assign(marks, { rehearsalMarks: { A: { x: 100 }, B: { x: 200 } }, sortedMarks: ["A", "B"] });
  relocate({ x: 0, cause: "script" });
  expect(doubleClick()).toBe(100);
  modes.drawModeActive = true;
  expect(doubleClick()).toBe(100);
  modes.drawModeActive = false;
});

test("the playhead's button goes through its four looks", () => {
  const seen = vi.fn();
  addEventListener("velmora:playheadVisibility", (event) => seen((event as CustomEvent).detail.state));
  const hidden = [1, 2, 3, 4].map(() => {
    byId("playhead-toggle-button").click();
    return ["playhead", "playzone"].filter((id) => byId(id).style.opacity === "0").join();
  });
  expect(hidden).toEqual(["playzone", "playhead", "playhead,playzone", ""]);
  expect(seen.mock.calls.flat()).toEqual(["playhead", "playzone", "none", "both"]);
  holdPreferences({ playheadVisibility: "none" });
  expect(byId("playhead-toggle-button").dataset.state).toBe("none");
});

test("the map of the zones never takes a tap, and knows when a score has switched it", async () => {
  holdPreferences({ showGestureZones: true });
  const map = byId("gesture-zones-overlay");
  map.style.pointerEvents = "auto";
  expect(document.elementFromPoint(innerWidth / 2, innerHeight / 2)).toBe(byId("scoreContainer"));

  map.style.display = "none";
  await vi.waitFor(() => expect(Reflect.get(globalThis, "showGestureZones")).toBe(false));
  expect(toggleGestureZones()).toBe(true);
  expect(map.style.display).toBe("");
  setGestureZonesVisible(false);
});
