import { beforeEach, expect, test, vi } from "vitest";
import { set } from "../control/paramBus.ts";
import { handleSocketMessage } from "../core/room.ts";
import type { CueAst } from "../parser/ast.ts";
import { cueState } from "../state/cueState.ts";
import { identity } from "../state/identity.ts";
import { project } from "../state/project.ts";
import { byHand } from "../transport/jumps/eventIdentity.ts";
import { relocate } from "../transport/jumps/relocate.ts";
import { broadcastViewNav } from "../transport/jumps/viewNav.ts";
import { whatFollows } from "./cueNext.ts";
import { defineCue } from "./defineCue.ts";
import { onPlayedElsewhere } from "./dispatchCue.ts";
import { fireCue, handleCueTrigger } from "./fireCue.ts";
import { stopAllSounds, stopSounds } from "./sounds.ts";

const fired: string[] = [];
const types = ["cueAudio", "cueText", "cueRotate", "cueNav", "cuePage", "cueSynth", "cueFade"] as const;
for (const type of types) defineCue(type, { fire: (cue) => fired.push(cue.type.slice(3)) });
onPlayedElsewhere((element) => fired.push(`${element.localName} elsewhere`));

function enterPiece(name: string): void {
  project.currentProject = name;
  handleSocketMessage('{"type":"sync"}');
}

beforeEach(() => {
  enterPiece("piece");
  fired.length = 0;
  cueState.triggeredCues.clear();
  Object.assign(identity, { localClientName: undefined, savedClientNames: [] });
});

test("text fires once until the playhead jumps, but navigation and forced text every time", () => {
  for (const text of ["audio(src:x) text(pick:a)", "nav(scroll@A)", "page(intro)"]) {
    handleCueTrigger(text);
    handleCueTrigger(text);
  }
  expect(fired).toEqual(["Audio", "Text", "Nav", "Nav", "Page", "Page"]);
  handleCueTrigger("text(pick:a)", false, true);
  expect(fired).toHaveLength(7);
});

test.each([
  ["text(value:a, if:door.t>0.5)", 0.6, 0.4],
  ["text(value:a, if:door.t)", 1, 0],
  ["text(value:a, if:door.t==0.7)", 0.70005, 0.71],
  // Its tree keeps the condition as text.
  ["nav(scroll@A, if:door.t>=1)", 1, 0.9],
])("%s waits for its condition, and can fire once it holds", (text, met, unmet) => {
  set("door.t", unmet);
  handleCueTrigger(text);
  expect(fired).toEqual([]);
  set("door.t", met);
  handleCueTrigger(text);
  expect(fired).toHaveLength(1);
});

test("a delayed cue comes later, unless its element has gone; animations delay themselves", () => {
  vi.useFakeTimers();
  const [here, gone] = [document.createElement("b"), document.createElement("i")];
  document.body.append(here, gone);
  for (const element of [here, gone]) fireCue("fade(mode:in, tdelay:2)", { element, force: true });
  fireCue("rotate(dur:2, tdelay:2)");
  gone.remove();
  expect(fired).toEqual(["Rotate"]);
  vi.advanceTimersByTime(2000);
  expect(fired).toEqual(["Rotate", "Fade"]);
  vi.useRealTimers();
});

test.each([
  ["another piece", () => enterPiece("another"), []],
  ["a performer's jump", () => relocate({ x: 0, cause: "room jump" }), []],
  ["the score's own jump", () => relocate({ x: 0, cause: "cue" }), ["Nav", "Fade", "Synth"]],
  [
    "the same after a look at a page",
    () => {
      byHand(() => broadcastViewNav({ kind: "page" }));
      relocate({ x: 0, cause: "cue" });
    },
    ["Nav", "Fade", "Synth"],
  ],
  ["the end of all sounds", () => stopAllSounds(), ["Nav", "Fade"]],
  ["the end of its sound", () => stopSounds("hum"), ["Nav", "Fade"]],
  ["the end of another sound", () => stopSounds("sea"), ["Nav", "Fade", "Synth"]],
])("%s leaves of what waits only what it would not have ended", (_, end, left) => {
  vi.useFakeTimers();
  for (const cue of ["nav(scroll@B, tdelay:3)", "fade(mode:in, tdelay:3)", "synth(uid:hum, tdelay:3)"])
    fireCue(cue);
  end();
  vi.advanceTimersByTime(3000);
  expect(fired).toEqual(left);
  vi.useRealTimers();
});

test("what follows a text leads nobody once somebody has gone elsewhere", () => {
  const follow = whatFollows("nav(scroll@B) fade(mode:in)");
  relocate({ x: 0, cause: "cue" });
  follow();
  expect(fired).toEqual(["Nav", "Fade"]);
  relocate({ x: 0, cause: "mark" });
  follow();
  expect(fired).toEqual(["Nav", "Fade", "Fade"]);
});

test("a device that has slept through the end of a delay sounds nothing late, and catches up with what is seen", () => {
  vi.useFakeTimers();
  for (const cue of ["synth(freq:440, tdelay:2)", "fade(mode:in, tdelay:2)"]) fireCue(cue);
  const woken = performance.now() + 5000;
  vi.spyOn(performance, "now").mockReturnValue(woken);
  vi.runAllTimers();
  expect(fired).toEqual(["Fade"]);
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test.each([
  ["Ann", ["Ann", "Bo"], true],
  ["Bo", ["Ann", "Bo"], false],
  // Whoever bears no role of the project hears all of them.
  ["Conductor", ["Ann", "Bo"], true],
  ["Conductor", [], false],
])("%s in a room of %j", (localClientName, savedClientNames, plays) => {
  Object.assign(identity, { localClientName, savedClientNames });
  const element = document.createElement("p");
  fireCue("synth(freq:440, playback:Ann)", { element });
  fireCue("synth(freq:440)", { element });
  fireCue("synth(freq:440, playback:[__muted__])", { element });
  expect(fired).toEqual([plays ? "Synth" : "p elsewhere", "Synth", "p elsewhere"]);
});

test("cues nested in a tree fire with it, on its element", () => {
  const text = { type: "cueText", args: [] };
  const parent = { type: "cueRotate", args: [], body: [text, { type: "propagate", body: [text] }] };
  handleCueTrigger(parent as CueAst);
  expect(fired).toEqual(["Rotate", "Text", "Text"]);
});

test("what cannot be read or run says so", () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  for (let time = 0; time < 2; time++) handleCueTrigger("rotate(dur::2)", false, true);
  expect(error.mock.calls.filter(([text]) => text === "[CUE] Could not parse cue expression:")).toHaveLength(
    2,
  );
  for (let time = 0; time < 2; time++) handleCueTrigger("adc(uid:in)", false, true);
  expect(warn.mock.calls).toEqual([["[CueDSL] ⚠ Unsupported cue type: cueAdc"]]);
  vi.restoreAllMocks();
});
