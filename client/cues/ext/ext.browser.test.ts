/*
 * Runs `ext` cues on a small score against a single mock function, `tell`, which stands in for the
 * project's script. The first test opens the score before the scripts and expects the load call to
 * follow them. The table test loads the scripts first, sends one event of each kind, and checks
 * that it stops counting once the cue is gone.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { toggleGroupActive } from "../../animation/labels/groups.ts";
import { velmoraParamBus } from "../../control/paramBus.ts";
import { makeScope } from "../../core/scope.ts";
import { announce } from "../../core/windowEvents.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { unregisterSingleCue } from "../../engine/registerCue.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { loadProjectExtensions } from "../../files/projectExtensions.ts";
import { project, replaceDrawingScope } from "../../state/project.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import "./ext.ts";

const tell = vi.fn();

beforeEach(() => {
  replaceDrawingScope(makeScope());
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The mock is shared by the whole module, so its calls are cleared for the call counts to hold
  // per test.
  tell.mockClear();
  project.currentProject = "piece";
});
afterEach(() => {
  replaceDrawingScope(null);
  vi.restoreAllMocks();
});

async function loadScripts(): Promise<void> {
  vi.spyOn(window, "fetch").mockResolvedValue(Response.json(["demo.js"]));
  await loadProjectExtensions("piece", async () => ({ tell }));
}

const host = () => document.querySelector<SVGElement>("#a")!;
const open = (cue: string) =>
  openScore(`<g id="b"/><rect id="a" data-velmora="${cue}" x="100" width="9" height="9"/>`);

test("what starts with the score waits for the project's scripts", async () => {
  await open("ext(fn:demo.tell, size:3)");
  // Looks come at 150 and 250 ms, so two have failed by now and the third, at 400 ms, finds the
  // function.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await loadScripts();
  await vi.waitFor(() => expect(tell).toHaveBeenCalledOnce());
  expect(tell).toHaveBeenCalledWith({
    event: "load",
    element: host(),
    fnPath: "demo.tell",
    paramBus: velmoraParamBus,
    size: 3,
  });
});

test.each<[on: string, happens: () => void, told: object]>([
  ["click", () => host().dispatchEvent(new MouseEvent("click")), { target: expect.anything() }],
  ["play", () => announce("velmora:play"), { playing: true, playheadX: 42 }],
  ["stop", () => announce("velmora:stop"), { playing: false, playheadX: 42 }],
  ["bell", () => announce("bell", 7), { detail: 7, size: 3 }],
  ["select", () => toggleGroupActive("b"), { selected: ["b"], wasActivation: true, groupId: "b", all: [] }],
])("on:%s calls once each time, for as long as the cue is there", async (on, happens, told) => {
  await loadScripts();
  await open(`ext(fn:demo.tell, on:${on}, size:3)`);
  // The play and stop rows expect this position in what the function is told.
  transport.playheadX = 42;
  // As the playhead does in a loop.
  for (let pass = 0; pass < 3; pass++)
    fireCue(`ext(fn:demo.tell, on:${on}, size:3)`, { element: host(), force: true });
  // The cue has been handled several times by now, yet one event may give only one call.
  happens();
  expect(tell).toHaveBeenCalledOnce();
  expect(tell).toHaveBeenCalledWith(expect.objectContaining({ event: on, ...told }));
  // Taking the cue off must end its listener, so the second event leaves the count at one.
  unregisterSingleCue(host());
  happens();
  expect(tell).toHaveBeenCalledOnce();
});
