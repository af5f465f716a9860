import { beforeEach, expect, test, vi } from "vitest";
import { writeMessage } from "../../../common/messages.ts";
import { runFrame } from "../../core/frame.ts";
import { isBy } from "../../core/happening.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage, isolateFromTransport } from "../../core/room.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { cueParameter } from "../../parser/cueParameter.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import { movePlayhead, relocate } from "../../transport/jumps/relocate.ts";
import { isNobodysWord } from "../../transport/room/tellRoom.ts";
import { annotations, type TextNote, type TriggerNote } from "../annotations.ts";
import { setEditMode } from "../editMode.ts";
import { openNoteEditor } from "../editors/noteEditor.ts";
import { setAnnotationsEnabled } from "../showContributions.ts";
import "./noteGates.ts";
import { getPinById } from "./notes.ts";

const told = openLineForTests();
const note = (id: string, x: number): TextNote => ({
  id,
  kind: "text",
  text: id,
  scope: "shared",
  createdAt: 0,
  updatedAt: 0,
  anchor: { mode: "scroll" },
  placement: { space: "score", x, y: 50 },
});
const xOf = (id: string) => {
  const item = annotations.get(id);
  return item?.kind === "text" && item.placement.space === "score" && item.placement.x;
};

let visit = 0;

beforeEach(async () => {
  await openScore("");
  project.currentProject = `hall ${++visit}`;
  await reachMoment("opening");
  await reachMoment("drawn");
  const answer = { type: "annotation_list_response", project: project.currentProject, items: [] };
  handleSocketMessage(JSON.stringify(answer));
  for (const [id, x] of Object.entries({ one: 100, two: 200, three: 300 })) annotations.put(note(id, x));
  await runFrame(0);
  setEditMode(false);
});

function drag(id: string, px: number): void {
  const { left, top } = getPinById(id)!.getBoundingClientRect();
  const point = (type: string, target: EventTarget, dx: number) =>
    target.dispatchEvent(
      new PointerEvent(type, { clientX: left + dx, clientY: top, pointerId: 1, bubbles: true }),
    );
  point("pointerdown", getPinById(id)!, 0);
  point("pointermove", window, px);
  point("pointerup", window, px);
}

test("chosen notes move together, and one step takes all of them back", async () => {
  setEditMode(true);
  for (const id of ["one", "two"]) {
    getPinById(id)!.dispatchEvent(new MouseEvent("click", { shiftKey: true, bubbles: true }));
  }
  told.length = 0;
  drag("one", 50);
  expect(["one", "two", "three"].map(xOf)).toEqual([200, 300, 300]);
  expect(told.map(({ type }) => type)).toEqual(["annotation_update", "annotation_update"]);
  annotations.undo();
  expect(["one", "two", "three"].map(xOf)).toEqual([100, 200, 300]);
});

test("outside the edit mode a tap plays a note that sounds, and nothing moves", async () => {
  const played = vi.fn();
  defineCue("cueAudio", { fire: (cue) => played(cueParameter(cue, "uid")) });
  annotations.put({
    ...note("bell", 400),
    kind: "trigger",
    trigger: { type: "audio", source: { path: "bell.wav" } },
  });
  await runFrame(0);
  drag("one", 50);
  for (const id of ["one", "bell"]) getPinById(id)!.click();
  expect(xOf("one")).toBe(100);
  expect(played.mock.calls).toEqual([["trigger-bell"]]);
});

test("the playhead plays a note that shows, whatever is wrong with the one before", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const played = vi.fn();
  defineCue("cueAudio", { fire: (cue) => played(cueParameter(cue, "uid")) });
  const sounding = (id: string, path: unknown) => ({
    ...note(id, 400),
    kind: "trigger",
    trigger: { type: "audio", source: { path }, playheadTrigger: true },
  });
  for (const item of [sounding("damaged", {}), sounding("bell", "bell.wav")])
    annotations.put(item as TriggerNote);
  await runFrame(0);
  for (const x of [390, 401]) {
    transport.playheadX = x;
    await runFrame(0);
    setAnnotationsEnabled(false);
  }
  expect(played).not.toHaveBeenCalled();
  setAnnotationsEnabled(true);
  await runFrame(0);
  expect(played.mock.calls).toEqual([["trigger-bell"]]);
});

test("a note of one's own leads nobody else from a device that goes its own way", async () => {
  const fired = vi.fn();
  const fire = ({ type }: { type: string }) => fired(type, isNobodysWord(), isBy("hand"));
  defineCue("cueNav", { fire });
  defineCue("cueOsc", { fire });
  annotations.put({
    ...note("back", 400),
    kind: "trigger",
    scope: "local",
    trigger: { type: "audio", playheadTrigger: true, dslOverride: "nav(jump@A); osc(addr:bell)" },
  });
  await runFrame(0);
  isolateFromTransport(true);
  for (const x of [390, 401]) {
    transport.playheadX = x;
    await runFrame(0);
  }
  isolateFromTransport(false);
  expect(fired.mock.calls).toEqual([
    ["cueNav", true, false],
    ["cueOsc", false, true],
  ]);
});

test("a note that begins where somebody jumps to is played from there, once", async () => {
  const played = vi.fn();
  defineCue("cueAudio", { fire: (cue) => played(cueParameter(cue, "uid")) });
  for (const [id, x] of [
    ["before", 395],
    ["bell", 400],
  ] as const)
    annotations.put({
      ...note(id, x),
      kind: "trigger",
      trigger: { type: "audio", source: { path: "bell.wav" }, playheadTrigger: true },
    });
  await runFrame(0);
  relocate({ x: 400, cause: "mark" });
  // The room sets this page back a little.
  for (const x of [405, 399, 402]) {
    movePlayhead(x);
    await runFrame(0);
  }
  expect(played.mock.calls).toEqual([["trigger-bell"]]);
});

test("who comes late hears a note that sounds from where the others are", async () => {
  const played = vi.fn();
  defineCue("cueAudio", { fire: (cue, { missed }) => played(cueParameter(cue, "uid"), Math.round(missed!)) });
  for (const id of ["bell", "mute"])
    annotations.put({
      ...note(id, 400),
      kind: "trigger",
      trigger: { type: "audio", source: { path: "bell.wav" }, playheadTrigger: true },
    });
  transport.playheadX = 401;
  for (const _ of ["drawn", "looked at"]) await runFrame(0);
  await reachMoment("playable");
  const now = performance.now();
  handleSocketMessage(writeMessage("time_pong", { t0: now, serverNow: now }));
  const cues = [{ kind: "note", uid: "bell", since: now - 20_000 }];
  handleSocketMessage(writeMessage("standing_cues", { project: project.currentProject!, cues }));
  expect(played.mock.calls).toEqual([["trigger-bell", 20]]);
});

test("a note of an old file that lacks its place keeps no other from its own", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { placement: _, ...damaged } = note("damaged", 0);
  annotations.put(damaged as TextNote);
  annotations.put(note("next", 500));
  await runFrame(0);
  expect([getPinById("damaged"), getPinById("next")?.textContent]).toEqual([undefined, "next"]);
});

test("a cue written by hand lasts until a control that makes it is touched", () => {
  const save = vi.fn();
  const open = (dslOverride: string) =>
    openNoteEditor({
      id: "bell",
      place: { x: 0, y: 0 },
      save,
      close: () => {},
      draft: {
        text: "",
        scope: "local",
        fontSize: 12,
        trigger: { type: "audio", source: { path: "bell.wav" }, dslOverride },
      },
    }).panel;
  const change = (panel: HTMLElement, selector: string, value: string) => {
    const field = panel.querySelector<HTMLInputElement>(selector)!;
    field.value = value;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  };
  const saved = (panel: HTMLElement) => {
    panel.querySelector<HTMLElement>(".vlm-dialog-btn--primary")!.click();
    return save.mock.lastCall![0].trigger;
  };
  const labelled = open("audio(src:mine)");
  change(labelled, '[placeholder^="Custom label"]', "Bell");
  expect(saved(labelled)).toMatchObject({ label: "Bell", dslOverride: "audio(src:mine)" });
  const louder = open("audio(src:mine)");
  change(louder, "#trig-gain", "1.5");
  expect(louder.querySelector<HTMLTextAreaElement>(".cue-text")!.value).toContain("amp:1.5");
  expect(saved(louder)).toMatchObject({ playback: { gain: 1.5 }, dslOverride: null });
});
