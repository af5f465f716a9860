/*
 * Drives showing and hiding through the exported functions and through messages as other pages
 * send them, on a small drawing in a real browser. A map keyed by project name stands in for the
 * server, so that a test can prepare what a project was left with or read what was saved. Each
 * test first opens a project, since opening forgets earlier choices and then restores the saved
 * ones.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage, roomSettings } from "../../core/room.ts";
import { type PresetScope, presets } from "../../state/presetScope.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { hideElement, showElement, toggleElement } from "./visibility.ts";

const told = openLineForTests();
/** What the server keeps, by project. */
const saved = new Map<string, string>();

beforeEach(async () => {
  vi.spyOn(window, "fetch").mockImplementation(async (path, init) => {
    // The last part of the path is taken as the project's name, so a save and a later load of
    // "tide" meet under one key; an unsaved project reads as an empty object.
    const of = String(path).split("/").at(-1)!;
    if (init?.method === "POST") saved.set(of, String(init.body));
    return new Response(saved.get(of) ?? "{}");
  });
  Object.assign(presets, { presetScope: "composition" });
  roomSettings.viewSyncMode = "local";
  document.body.innerHTML = `<svg viewBox="0 0 1000 500" width="1000"><rect id="panel" width="50" height="50"
    opacity="0.5"/><rect id="other" width="50" height="50"/><rect id="button" x="100" width="20" height="20"/></svg>`;
  // What the test before has changed is saved by now.
  await open("another");
  saved.clear();
  // Vitest runs a function returned from beforeEach as cleanup after the test.
  return () => vi.restoreAllMocks();
});

async function open(name: string): Promise<void> {
  project.currentProject = name;
  // The two moments must come in this order: the first empties the state, the second loads and
  // applies what was saved.
  await reachMoment("opening");
  await reachMoment("playable");
}

const find = (id: string) => document.querySelector<SVGRectElement>(`#${id}`)!;
/**
 * An element without display has an empty box. One that is still fading has its full width and
 * counts as shown.
 */
const isShown = (id: string) => find(id).getBoundingClientRect().width > 0;
/**
 * The message names no project, so it is taken as meant for the one that is open.
 */
const hear = (uid: string, visible: boolean) =>
  handleSocketMessage(JSON.stringify({ type: "visibility_sync", uid, visible }));

test.each<[scope: PresetScope, mode: string, sends: boolean, follows: boolean]>([
  ["user", "local", false, false],
  ["user", "receive", false, false],
  ["user", "broadcast", true, false],
  ["composition", "local", true, true],
  ["composition", "receive", true, true],
  ["composition", "broadcast", true, false],
])("in the scope of the %s, a view set to %s", async (presetScope, viewSyncMode, sends, follows) => {
  await open("tide");
  Object.assign(presets, { presetScope });
  Object.assign(roomSettings, { viewSyncMode });
  hideElement("panel");
  expect(told.some(({ type }) => type === "visibility_sync")).toBe(sends);
  told.length = 0;
  // Where the page follows, the panel has its display back at once and only its opacity fades in;
  // a heard change is not sent on, so nothing new is told.
  hear("panel", true);
  expect([isShown("panel"), told]).toEqual([follows, []]);
});

test("an element fades away and comes back as it was drawn, also half-way", async () => {
  await open("tide");
  const panel = find("panel");
  hideElement("panel", { dur: 0.05 });
  expect(isShown("panel")).toBe(true);
  await vi.waitFor(() => expect(isShown("panel")).toBe(false));
  // The finished fade still holds the opacity at 0 until showing cancels it, which is why the
  // drawn 0.5 is checked next.
  expect(toggleElement("panel")).toBe(true);
  expect([isShown("panel"), getComputedStyle(panel).opacity]).toEqual([true, "0.5"]);

  hideElement("panel", { dur: 0.05 });
  showElement("panel", { sourceEl: find("button") });
  // Twice the length of the fade: a timer that had not been called off would have hidden the panel
  // by now.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([isShown("panel"), getComputedStyle(panel).opacity]).toEqual([true, "0.5"]);
  const [at, beside] = [panel.getBoundingClientRect(), find("button").getBoundingClientRect()];
  // The button's lower right corner is at 120, 20 and the panel is drawn at 0, 0, so it moves by
  // 130, 30. The svg is shown at one pixel to a unit.
  expect([at.left - beside.right, at.top - beside.bottom]).toEqual([10, 10]);
});

test("a change is saved for the project it was made in, with what others have changed", async () => {
  await open("tide");
  hear("other", false);
  hideElement("panel");
  await open("reef");
  await vi.waitFor(() => expect([...saved.keys()]).toEqual(["tide"]));
  // What was heard asks for no save of its own; it goes along with the save that hiding the panel
  // asks for.
  expect(JSON.parse(saved.get("tide")!)).toEqual({ other: { visible: false }, panel: { visible: false } });
});

test("what a performer has opened for themselves is there after a reload, and for nobody else", async () => {
  await open("tide");
  Object.assign(presets, { presetScope: "user" });
  hideElement("panel");
  const openAnew = () => {
    // A reload would bring the element as drawn. Without this the old inline style would keep it
    // hidden, whatever was restored.
    find("panel").removeAttribute("style");
    return open("tide");
  };
  await openAnew();
  expect(isShown("panel")).toBe(false);
  expect([...saved.keys()]).toEqual([]);
  sessionStorage.clear();
  await openAnew();
  expect(isShown("panel")).toBe(true);
});

test("a project opens as it was left, and nobody is told of it", async () => {
  // No cue speaks of the button any more.
  const button = { visible: false, byCue: true };
  saved.set("tide", JSON.stringify({ panel: { visible: false }, other: { visible: "yes" }, button }));
  await open("tide");
  expect(["panel", "other", "button"].map(isShown)).toEqual([false, true, true]);
  showElement("other");
  // Only the last call is told, which shows that the line works and that restoring sent nothing.
  expect(told.map((message) => "uid" in message && message.uid)).toEqual(["other"]);
});
