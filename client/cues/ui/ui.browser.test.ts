import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { showElement } from "../../animation/visibility/visibility.ts";
import { loadVisibilityState } from "../../animation/visibility/visibilityState.ts";
import { set } from "../../control/paramBus.ts";
import { isBy, ofItself } from "../../core/happening.ts";
import { makeScope } from "../../core/scope.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { unregisterSingleCue, updateCueElement } from "../../engine/registerCue.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import { setPadPresets } from "../../state/padPresets.ts";
import { project, replaceDrawingScope } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import "../rotate/rotate.ts";
import "./ui.ts";

beforeEach(async () => {
  replaceDrawingScope(makeScope());
  project._projectLoaded = true;
  await openScore('<rect id="shape" transform="translate(50 0)" x="100" width="20" height="20"/>');
  document.body.insertAdjacentHTML(
    "beforeend",
    `<button class="tool" id="a" style="opacity:0.9">A</button>
     <button class="tool" id="b" style="display:none">B</button>`,
  );
});
afterEach(() => {
  replaceDrawingScope(null);
  project._projectLoaded = false;
  vi.restoreAllMocks();
});

const fire = (cue: string) => fireCue(cue, { force: true });
const look = (id: string) => document.getElementById(id)!.style;
const seen = (id: string) => getComputedStyle(document.getElementById(id)!).display !== "none";

test("controls go, come back, and are as before once another score is opened", async () => {
  fire('ui(".tool", action:toggle)');
  expect([seen("a"), seen("b")]).toEqual([false, true]);
  fire('ui("#a", visible:true, opacity:0.4)');
  expect([seen("a"), look("a").opacity]).toEqual([true, "0.4"]);
  fire('ui("#a", visible:false, dur:0.05)');
  expect([seen("a"), look("a").opacity, look("a").pointerEvents]).toEqual([true, "0", "none"]);
  await vi.waitFor(() => expect(seen("a")).toBe(false));
  fire('ui("#b", visible:false, dur:0.05)');
  fire('ui("#b", visible:true)');
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(seen("b")).toBe(true);
  replaceDrawingScope(null);
  expect([seen("a"), look("a").opacity, seen("b")]).toEqual([true, "0.9", false]);
});

test("each cue changes what it names, with signals as they stand when it fires", () => {
  set("knob.t", 0.3);
  fire('ui("#a", scale:follow(knob.t), opacity:follow(knob.t), bg:red, position:fixed)');
  fire('ui("#a", x:10, rotate:90)');
  set("knob.t", 0.9);
  expect(look("a").transform).toBe("translate(10px, 0px) scale(1.2) rotate(90deg)");
  expect([look("a").opacity, look("a").backgroundColor, look("a").position]).toEqual(["0.3", "red", ""]);
});

test("a shape of the drawing stays where it was drawn, and grows about its middle", () => {
  const box = () => {
    const { x, width } = document.getElementById("shape")!.getBoundingClientRect();
    return [x + width / 2, width];
  };
  const [middle, width] = box() as [number, number];
  fire('ui("#shape", opacity:0.5)');
  expect(box()).toEqual([middle, width]);
  fire('ui("#shape", scale:2)');
  expect(box()).toEqual([middle, 2 * width]);
});

test("pads are asked for their presets", () => {
  const pads = { save: vi.fn(), recall: vi.fn(), defineSequence: vi.fn(), playSequence: vi.fn() };
  setPadPresets({ ...pads, stopSequence: vi.fn() });
  vi.spyOn(console, "warn").mockImplementation(() => {});
  fire('ui(action:controlXYDefineSequence, name:s, steps:"A, B,, C")');
  fire('ui(action:controlXYDefineSequence, name:t, steps:" , ")');
  fire("ui(action:controlXYRecall, preset:A, dur:2)");
  expect(pads.defineSequence.mock.calls).toEqual([["s", ["A", "B", "C"]]]);
  expect(pads.recall).toHaveBeenCalledWith("A", { dur: 2 });
});

test("what has followed a rest is not there from the start on the next evening", async () => {
  const request = vi.spyOn(window, "fetch").mockImplementation(async () => Response.json({}));
  project.currentProject = "hall";
  await reachMoment("opening");
  await loadVisibilityState();
  request.mockClear();
  ofItself(() => fire("ui(uid:shape, visible:false)"));
  expect(seen("shape")).toBe(false);
  dispatchEvent(new Event("pagehide"));
  expect(request).not.toHaveBeenCalled();
});

test("a score says how it opens, and fires nothing by that", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  await openScore(
    `<g id="panel"/><rect data-velmora="ui(uid:panel, visible:false)" x="900" width="9" height="9"/>
     <rect data-velmora="ui(uid:panel, visible:true, trig:playhead)" x="900" width="9" height="9"/>
     <rect data-velmora="ui(trigger:ui(visible:true))" x="900" width="9" height="9"/>`,
  );
  expect(seen("panel")).toBe(false);
  expect(warn).not.toHaveBeenCalled();
  fire("ui(trigger:ui(visible:true))");
  expect(warn).toHaveBeenCalledOnce();
});

test("what a press on a button fires is known to come from this page alone", () => {
  const fired: unknown[] = [];
  defineCue("cueOsc", { fire: () => fired.push(isBy("hand")) });
  const element = document.querySelector("#shape");
  byHand(() => fireCue("ui(click:1, trigger:osc(addr:bell))", { element, force: true }));
  expect(fired).toEqual([true]);
});

/** Rewrites a cue on every screen, as a save does. */
async function rewrite(id: string, text: string): Promise<void> {
  const element = document.getElementById(id)!;
  if (text) updateCueElement(element, text);
  else {
    unregisterSingleCue(element);
    element.removeAttribute("data-velmora");
  }
  await Promise.resolve();
  play(600);
}

const carrier = (id: string, x: number, cue: string) =>
  `<rect id="${id}" data-velmora="${cue}" x="${x}" width="9" height="9"/>`;

test.each([
  ["ui(uid:panel, visible:false)", "panel"],
  ["ui(uid:panel, visible:false, trig:auto)", "panel"],
  ["ui(uid:panel, visible:false, trig:playhead)", "panel"],
  ["ui('#a', visible:false)", "a"],
  ["ui('#a', visible:false, trig:playhead)", "a"],
])("what %s has hidden is there again once the cue is another, or gone", async (cue, hidden) => {
  await openScore(`<rect id="panel" width="50" height="50"/>${carrier("host", 300, cue)}`);
  document.body.insertAdjacentHTML("beforeend", `<button id="a">A</button>`);
  await rewrite("host", cue);
  expect(seen(hidden)).toBe(false);
  await rewrite("host", cue.replace("false", "false, dur:0"));
  expect(seen(hidden)).toBe(false);
  await rewrite("host", "osc(addr:bell)");
  expect(seen(hidden)).toBe(true);
  await rewrite("host", cue);
  expect(seen(hidden)).toBe(false);
  await rewrite("host", "");
  expect(seen(hidden)).toBe(true);
});

test("of several cues that hide a panel, each counts by itself", async () => {
  const cue = "ui(uid:panel, visible:false, trig:playhead)";
  await openScore(
    `<rect id="panel" width="50" height="50"/>${carrier("one", 300, cue)}${carrier("other", 500, cue)}`,
  );
  play(600);
  await rewrite("one", "");
  expect(seen("panel")).toBe(false);
  jump(400);
  expect(seen("panel")).toBe(true);
});

test("what a performer has opened stays open while its composer works on the cues", async () => {
  const cue = "ui(uid:panel, visible:false, trig:playhead)";
  await openScore(`<rect id="panel" width="50" height="50"/>
    ${carrier("first", 300, "ui(uid:panel, visible:false)")}${carrier("met", 500, cue)}`);
  play(600);
  showElement("panel");
  await rewrite("first", "ui(uid:panel, visible:false, dur:1)");
  await rewrite("met", `${cue} osc(addr:bell)`);
  expect(seen("panel")).toBe(true);
  await rewrite("first", "");
  await rewrite("met", "");
  expect(seen("panel")).toBe(true);
});

test("what a button has hidden is there again once no cue could bring it back", async () => {
  const cue = "ui(uid:panel, action:toggle, click:1)";
  const svg = await openScore(
    `<rect id="panel" width="50" height="50"/>${carrier("one", 700, cue)}${carrier("other", 800, cue)}`,
  );
  byHand(() => fireCue(cue, { element: svg.querySelector("#one"), force: true }));
  await rewrite("one", "osc(addr:bell)");
  expect(seen("panel")).toBe(false);
  await rewrite("other", "");
  expect(seen("panel")).toBe(true);
});

test("before its cue, a shape stands and turns where it was drawn, as if nothing had happened", async () => {
  await openScore(`<rect id="wheel" data-velmora="rotate(dur:600, uid:wheel)" x="900" width="50" height="50"/>
    ${carrier("hides", 300, "ui(uid:wheel, visible:false, trig:playhead)")}
    ${carrier("shows", 500, "ui(uid:wheel, visible:true, trig:playhead)")}`);
  const wheel = document.getElementById("wheel")!;
  const look = () => [seen("wheel"), getComputedStyle(wheel).opacity, wheel.getAttribute("transform")];
  play(400);
  expect(seen("wheel")).toBe(false);
  play(600);
  expect(look()).toEqual([true, "1", expect.stringContaining("translate")]);
  jump(0);
  expect(look()).toEqual([true, "1", null]);
});

test("a panel that is closed at first stays open while the score moves on", async () => {
  await openScore(carrier("legend", 300, "ui(uid:legend, visible:false)"));
  expect(seen("legend")).toBe(false);
  showElement("legend");
  play(600);
  expect(seen("legend")).toBe(true);
});

test("a preset is recalled when the playhead meets its cue, and not as a composer changes another", async () => {
  const recall = vi.fn();
  const pads = { save: vi.fn(), defineSequence: vi.fn(), playSequence: vi.fn(), stopSequence: vi.fn() };
  setPadPresets({ ...pads, recall });
  await openScore(`<rect id="panel" width="50" height="50"/>
    ${carrier("hides", 300, "ui(uid:panel, visible:false, trig:playhead)")}
    ${carrier("recalls", 500, "ui(action:controlXYRecall, preset:high, trig:playhead)")}`);
  play(600);
  await rewrite("hides", "");
  expect(recall).toHaveBeenCalledOnce();
});
