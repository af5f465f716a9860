/*
 * Drives the writing mode in a real browser: presses go in as pointer events on an open score, and
 * messages handed to handleSocketMessage play the part of the room. Results are read from
 * savedEdits, from the drawn note heads and from the calls of send. Saved entries and the mode
 * outlive a test, so the set-up empties the entries and switches the mode on, and it is switched
 * off again afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { handleSocketMessage, send } from "../../../core/room.ts";
import { assignCues } from "../../../engine/scanCues.ts";
import { openScore } from "../../../engine/scoreForTests.ts";
import { noteSource } from "../../../score/drawingSource.ts";
import { project } from "../../../state/project.ts";
import { isNotationCreateModeOn } from "../edit/editMode.ts";
import { savedEdits } from "../savedEdits.ts";
import "../notationCue.ts";
import { toggleNotationCreateMode } from "./notationCreate.ts";

// The spy keeps the module's real functions at work and records their calls, so messages are truly
// handled while send can be asserted.
vi.mock("../../../core/room.ts", { spy: true });

/**
 * A message carries the full set of notations, so a call without cues empties it.
 */
const tell = (...cues: unknown[]) =>
  handleSocketMessage(
    JSON.stringify({ type: "notation_cues_response", project: "Staves", cues, revision: 1 }),
  );
const entries = () => Object.values(savedEdits._notationPositions ?? {});
const pitches = () => entries()[0]?.written?.staves[0]?.pitches;
const heads = () => [...document.querySelectorAll(".notation-note")];

/** Presses a place of the score, in px from its corner, moves on and lets go. */
function press(x: number, y: number, dx = 0, meanwhile = () => {}): void {
  const corner = document.getElementById("score")!.getBoundingClientRect();
  const [clientX, clientY] = [corner.x + x, corner.y + y];
  // Whatever lies on top at that point gets the press, so pressing a drawn head takes up that
  // note.
  const target = document.elementFromPoint(clientX, clientY)!;
  const act = (on: EventTarget, type: string, x = clientX, y = clientY) =>
    on.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, clientX: x, clientY: y }));
  act(target, "pointerdown");
  if (dx) act(window, "pointermove", clientX + dx);
  meanwhile();
  act(window, "pointerup", clientX + dx);
}

beforeEach(async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  savedEdits._notationPositions = undefined;
  project.currentProject = "Staves";
  const score = await openScore(`<rect width="1000" height="100" fill="white"/>`);
  noteSource(score, { file: "score.svg", text: "" });
  toggleNotationCreateMode();
});
// The switch is a toggle: called with the mode already off, it would turn it on.
afterEach(() => isNotationCreateModeOn() && toggleNotationCreateMode());

test("a tap puts a staff on the score, presses on it write and move notes, and the room hears of them", () => {
  tell();
  // 30 px of travel make this a drag, which writes no staff.
  press(50, 25, 30);
  expect(entries()).toEqual([]);
  press(50, 25);
  expect(entries()[0]?.written).toMatchObject({ drawing: "score.svg", x: 100, staves: [{ clef: "treble" }] });
  press(70, 25);
  expect(pitches()).toEqual(["~B4"]);
  // Half a staff higher, at half the score's size.
  const { staffHeight } = entries()[0]!.written!;
  press(76, 25 - staffHeight / 4);
  expect(pitches()).toEqual(["~B4", "~F5"]);
  // The B4 goes from 70 to 110 px, past the F5 at 76, so the two change places in the list.
  press(70, 25, 40);
  expect(pitches()).toEqual(["~F5", "~B4"]);
  expect(vi.mocked(send)).toHaveBeenCalledWith("notation_cues_store", {
    project: "Staves",
    cues: [expect.objectContaining({ edits: entries()[0] })],
    revision: 1,
  });
});

test("what comes while a note is in the hand stays, and a staff that has gone does not come back", () => {
  const written = { drawing: "score.svg", x: 100, y: 40, staffHeight: 20, keysig: "" };
  const say = (...notes: string[]) =>
    tell({ uid: "a", edits: { written: { ...written, staves: [{ clef: "treble", pitches: notes }] } } });
  say();
  press(100, 25, 0, () => say("~C4"));
  expect(pitches()).toEqual(["~C4", "~B4"]);
  // The room deletes the staff between press and release, and the release must not save it again.
  press(110, 25, 0, tell);
  expect(entries()).toEqual([]);
});

test("what others write shows in the drawing that it was written on, also when that is opened later", async () => {
  const written = { drawing: "score.svg", x: 9, y: 9, staffHeight: 20, keysig: "" };
  const staves = [{ clef: "bass", pitches: ["~C3", "~E3"] }];
  tell(
    { uid: "a", edits: { written: { ...written, staves } } },
    { uid: "b", edits: { written: { ...written, drawing: "pages/intro.svg", staves } } },
  );
  expect(heads()).toHaveLength(2);
  // This score has no source yet, so neither notation is drawn until noteSource names its file and
  // a scan runs.
  const score = await openScore("");
  expect(heads()).toHaveLength(0);
  noteSource(score, { file: "pages/intro.svg", text: "" });
  await assignCues(score);
  expect(heads()).toHaveLength(2);
  tell();
  expect(heads()).toHaveLength(0);
});
