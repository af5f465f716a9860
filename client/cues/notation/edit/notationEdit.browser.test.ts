/*
 * Drives the edit mode in a browser: synthetic pointer events drag or tap noteheads, and the tests
 * compare where the heads are drawn with what is saved. Before each test the saved edits are
 * emptied, a score of three notes is opened and the mode is switched on. Messages from the room
 * are fed in through `handleSocketMessage`, and the spied `send` shows what the page answers.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { handleSocketMessage, send } from "../../../core/room.ts";
import { openScore } from "../../../engine/scoreForTests.ts";
import { project } from "../../../state/project.ts";
import { editsOf, savedEdits } from "../savedEdits.ts";
import "../notationCue.ts";
import { isNotationEditModeOn } from "./editMode.ts";
import { toggleNotationEditMode } from "./notationEdit.ts";

vi.mock("../../../core/room.ts", { spy: true });

const notes = () => [...document.querySelectorAll(".notation-note")];
const places = () => notes().map((note) => Math.round(Number(note.getAttribute("data-cx"))));

/** Presses a notehead, moves by some window pixels and lets go. */
function drag(index: number, dx: number): void {
  const act = (target: EventTarget, type: string, clientX: number) =>
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, pointerId: 1, clientX }));
  // The press lands on a child of the notehead, so the head has to be found through its ancestors.
  // Move and release go to the window, where `followHand` listens once a note is held, and share
  // the pointer id of the press, without which they would be ignored.
  act(notes()[index]!.lastElementChild!, "pointerdown", 100);
  if (dx) act(window, "pointermove", 100 + dx);
  act(window, "pointerup", 100 + dx);
}

beforeEach(async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  savedEdits._notationPositions = undefined;
  project.currentProject = "Staves";
  // The score is shown at half its size.
  await openScore(
    `<rect x="10" y="10" width="5" height="5" data-velmora="notation(uid:a, pitches:'~C5 ~D5 ~E5')"/>`,
  );
  toggleNotationEditMode();
});
// Some tests end the mode themselves, and an unconditional toggle would switch it on again for the
// next one.
afterEach(() => isNotationEditModeOn() && toggleNotationEditMode());

test("a note follows the hand along its stave, and never onto the clef", () => {
  const [first, second, third] = places();
  // At half size, 15 window pixels are 30 units of the notation. The next drag, by -5, takes 10 of
  // them back and leaves 20.
  drag(1, 15);
  expect(places()).toEqual([first, second! + 30, third]);
  drag(1, -5);
  expect(places()).toEqual([first, second! + 20, third]);
  // This asks for 600 units to the left, far past the clef, and the drawing stops the note at the
  // place of the first.
  drag(2, -300);
  expect(places()[2]).toBe(first);
  // What was saved is the place where the note was drawn, not where the hand went, so 10 pixels
  // move it 20 units at once.
  drag(2, 10);
  expect(places()[2]).toBe(first! + 20);
});

test("a tap opens the settings of a note, which are seen at once and go with the mode", () => {
  drag(0, 0);
  const panel = document.querySelector<HTMLFormElement>(".notation-panel")!;
  // The click fires a change event, and the panel saves on that without any further step.
  panel.querySelector<HTMLInputElement>("[value=accent]")!.click();
  expect(savedEdits._notationPositions?.a?.articulations).toEqual({ 0: ["accent"] });
  toggleNotationEditMode();
  expect(document.querySelector(".notation-panel")).toBeNull();
});

test("a finger sees that notes are edited, and ends it", () => {
  const done = [...document.querySelectorAll("button")].find(({ textContent }) => textContent === "Done")!;
  expect(done.parentElement!.textContent).toContain("Tap a note");
  done.click();
  expect(isNotationEditModeOn()).toBe(false);
  expect(done.isConnected).toBe(false);
});

test.each([
  ["with a name", "uid:a, "],
  ["called by its shape", ""],
])("an edit stays with its note when the composer puts another before it: a staff %s", async (_, uid) => {
  const score = (pitches: string) =>
    openScore(`<rect id="staff" width="5" height="5" data-velmora="notation(${uid}pitches:'${pitches}')"/>`);
  // The uid is read from the drawing because the second case has none in its cue text.
  const edits = () =>
    editsOf(document.querySelector("[data-notation-uid]")!.getAttribute("data-notation-uid")!);
  await score("~C5 ~D5");
  drag(1, 15);
  await score("~B4 ~C5 ~D5");
  // The offset was saved for note 1. With ~B4 put in front, ~D5 is note 2, and its 30 units must
  // have gone with it.
  expect(edits().noteOffsets).toEqual({ 2: expect.closeTo(30) });
  drag(0, 5);
  expect(edits().noteOffsets).toEqual({ 0: expect.closeTo(10), 2: expect.closeTo(30) });
  // Neither the new pitches nor the second drag may leave another entry behind.
  expect(Object.keys(savedEdits._notationPositions!)).toHaveLength(1);
});

test("edits from the room are drawn, and what makes no sense is left out", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const [, second] = places();
  const tell = (name: string, cues: unknown[]) =>
    handleSocketMessage(JSON.stringify({ type: "notation_cues_response", project: name, cues, revision: 1 }));
  const moved = { uid: "a", edits: { noteOffsets: { 1: 8 } } };
  // The same edits under another project's name must change nothing here.
  tell("Another", [moved]);
  expect(places()[1]).toBe(second);
  // One bad entry is dropped with a single warning, and the good one beside it still counts.
  tell("Staves", [moved, { uid: "b", edits: { noteOffsets: "far" } }]);
  expect(places()[1]).toBe(second! + 8);
  expect(warn).toHaveBeenCalledOnce();
  // An empty list from the room takes the earlier edits away again.
  tell("Staves", []);
  expect(places()[1]).toBe(second);
});

test("whoever edited without the room keeps that, and everything that others have edited meanwhile", () => {
  const store = vi.mocked(send);
  let revision = 1;
  const tell = (...cues: unknown[]) =>
    handleSocketMessage(
      JSON.stringify({ type: "notation_cues_response", project: "Staves", cues, revision: ++revision }),
    );
  // This is the common ground from which both sides go on: the drag below is the page's own
  // change, and `theirs` is what others made of it.
  tell({ uid: "a", edits: { noteOffsets: { 1: 8 }, dynamics: { 0: "p" } } }, { uid: "gone", edits: {} });
  drag(0, 15);
  const own = savedEdits._notationPositions?.a?.noteOffsets?.[0];
  store.mockClear();
  const theirs = { noteOffsets: { 1: 20, 2: 6 }, dynamics: { 0: "p" } };
  tell({ uid: "a", edits: theirs }, { uid: "new", edits: { staffWidth: 90 } });
  // Note 0 keeps the page's own offset, notes 1 and 2 take those of the others, "gone" stays
  // deleted and "new" is taken over.
  const merged = [
    {
      uid: "a",
      edits: { ...theirs, noteOffsets: { 0: own, 1: 20, 2: 6 }, pitches: [["~C5", "~D5", "~E5"]] },
    },
    { uid: "new", edits: { staffWidth: 90 } },
  ];
  expect(store).toHaveBeenCalledWith("notation_cues_store", {
    project: "Staves",
    cues: merged,
    revision,
  });
  // Once the room repeats the merged state there is nothing left to send.
  store.mockClear();
  tell(...merged);
  expect(store).not.toHaveBeenCalled();

  // A server that keeps nothing of this project always says the same.
  drag(0, 5);
  expect(store).toHaveBeenCalledOnce();
  // This cancels the increment in `tell`, so revision 4 comes a second time, without the last
  // drag. Sending again on such an answer would never end.
  revision--;
  tell(...merged);
  expect(store).toHaveBeenCalledOnce();
});
