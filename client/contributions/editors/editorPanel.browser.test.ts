/*
 * Drives the editors of notes, markers and sounds in a page, to check who holds the keys, what
 * Escape does, and what becomes of unsaved work when the project changes. Each test starts in a
 * project of its own with one note and two sounds, the mode on and the note chosen. From there it
 * presses keys and buttons as a performer would, and reads the outcome from the page, the stores
 * and the mode.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { isTypingInInput } from "../../state/modes.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { annotations, type TextNote } from "../annotations.ts";
import { type AudioObject, audioObjects } from "../audioObjects/audioObjects.ts";
import "../audioObjects/editor/bulkEditor.ts";
import "../audioObjects/editor/editing.ts";
import { editObjects } from "../audioObjects/editObjects.ts";
import { initEditMode, isEditing, setEditMode } from "../editMode.ts";
import { openMarkerEditor } from "../markers/markerEditor.ts";
import { openEditForExisting } from "../notes/writeNote.ts";
import { select, selection } from "../selection.ts";

openLineForTests();
// Registers the mode's own layer for Escape, without which the third press in the Escape test
// would leave the mode on.
initEditMode();

const PLACE = { clientX: 100, clientY: 100 };
const at = { createdAt: 0, updatedAt: 0, anchor: { mode: "scroll" } } as const;
const note = {
  ...at,
  id: "note",
  kind: "text",
  text: "softly",
  scope: "shared",
  placement: { space: "score", x: 10, y: 10 },
} as const satisfies TextNote;
const sound = (id: string): AudioObject => ({
  ...at,
  id,
  kind: "audioObject",
  scope: "shared",
  placement: { space: "score", x: 10, y: 10, extent: 100 },
  trigger: { type: "audio", source: { path: id }, playback: { gain: 1 } },
});

const editor = () => document.getElementById("contribution-editor");
const question = () => document.getElementById("velmora-question");
/** Wherever the focus is. */
const pressEscape = () =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }),
  );
function press(text: string): void {
  [...document.querySelectorAll("button")].find((each) => each.textContent === text)!.click();
}

/**
 * The two empty answers stand in for the server's lists. They have been handled by the time this
 * returns, so what a test puts in afterwards is not replaced by them.
 */
async function enter(name: string): Promise<void> {
  project.currentProject = name;
  await reachMoment("opening");
  for (const list of ["annotation", "audio_object"])
    handleSocketMessage(JSON.stringify({ type: `${list}_list_response`, project: name, items: [] }));
}

/**
 * Counts up so that the tests run in "hall 1", "hall 2" and so on, and none of them goes on in the
 * project of the one before.
 */
let visit = 0;

beforeEach(async () => {
  await openScore("");
  await enter(`hall ${++visit}`);
  annotations.put(note);
  for (const id of ["one", "two"]) audioObjects.put(sound(id));
  setEditMode(true);
  select("note");
});

test("a note keeps the keys when another editor over it has closed, and gives them back as it closes", () => {
  // Both signs of who has the keys are read together, because they have to agree at every step.
  const marker = { ...note, id: "marker", kind: "marker" } as const;
  const hasKeys = () => [isTypingInInput(), Reflect.get(globalThis, "velmoraTextInputActive")];
  openEditForExisting(note, PLACE);
  openMarkerEditor(marker, PLACE);
  // Opened a second time and closed once: a hold left over from the first opening would keep the
  // keys taken after the note's editor has closed too.
  openMarkerEditor(marker, PLACE);
  // Setting the flag and clearing it from outside must not take the keys from the editors that are
  // still open.
  Reflect.set(globalThis, "velmoraTextInputActive", true);
  Reflect.set(globalThis, "velmoraTextInputActive", false);
  document.querySelector<HTMLElement>("#vlm-marker-editor-active .close-button")!.click();
  expect(hasKeys()).toEqual([true, true]);
  document.querySelector<HTMLElement>("#contribution-editor .close-button")!.click();
  expect(hasKeys()).toEqual([false, false]);
  Reflect.set(globalThis, "velmoraTextInputActive", true);
  expect(hasKeys()).toEqual([true, true]);
  Reflect.set(globalThis, "velmoraTextInputActive", false);
  expect(hasKeys()).toEqual([false, false]);
});

test("Escape closes an editor alone, then what is chosen, then the mode", () => {
  openEditForExisting(note, PLACE);
  const left = [];
  // Each row holds, after one press, whether the editor is there, how many are chosen, and whether
  // the mode is on.
  for (let presses = 0; presses < 3; presses++) {
    pressEscape();
    left.push([editor() !== null, selection.size, isEditing()]);
  }
  expect(left).toEqual([
    [false, 1, true],
    [false, 0, true],
    [false, 0, false],
  ]);
});

test("Escape asks before it throws away what has been written", () => {
  openEditForExisting(note, PLACE);
  const text = editor()!.querySelector("textarea")!;
  // No input event is sent, and none is needed: the editor compares what stands in it now with
  // what stood there when it opened.
  text.value = "softly, then";
  pressEscape();
  // The first press brings up the question and this one closes it, which counts as keeping on: the
  // editor and its text are still there.
  pressEscape();
  expect([question(), editor()?.contains(text), text.value]).toEqual([null, true, "softly, then"]);
  pressEscape();
  press("Don't save");
  expect([editor(), annotations.get("note")]).toMatchObject([null, { text: "softly" }]);
});

test("what many sounds were to have in common is saved when their project is left, and the editor goes", async () => {
  // Taken before the project changes, since the save has to go to the project that is being left.
  const address = `/api/audio-objects/${encodeURIComponent(project.currentProject!)}`;
  const saved: Record<string, number> = {};
  vi.stubGlobal("fetch", async (asked: string, { body }: RequestInit = {}) => {
    const { items = [] }: { items?: AudioObject[] } = asked === address ? JSON.parse(String(body)) : {};
    for (const { id, trigger } of items) saved[id] = trigger.playback!.gain!;
    return Response.json({ items: [] });
  });
  editObjects(audioObjects.items(), PLACE);
  await vi.waitFor(() => expect(editor()).not.toBeNull());
  // The number is a change to what each sound has: a gain of 1 with -0.25 gives the 0.75 expected
  // below.
  editor()!.querySelector<HTMLInputElement>("input[type=number]")!.value = "-0.25";
  await enter("elsewhere");
  expect(editor()).toBeNull();
  await vi.waitFor(() => expect(saved).toEqual({ one: 0.75, two: 0.75 }));
  expect(audioObjects.items()).toEqual([]);
  vi.unstubAllGlobals();
});
