/*
 * Drives audio objects in a browser by playhead, pointer and room messages, and looks at what
 * began, what still sounds, what was sent and how things are drawn. The tests share the lists at
 * the top of the module. Before each one a project is opened with three objects at 200, 600 and
 * 1000, each 100 wide, the playhead at 0 and the edit mode off.
 */
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { announce } from "../../core/windowEvents.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import { registerSounds, stopAllSounds } from "../../engine/sounds.ts";
import { audioBufferCache } from "../../sound/buffers/audioFiles.ts";
import { identity, selectedClients } from "../../state/identity.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { transport } from "../../state/transport.ts";
import { placedAlong } from "../../transport/jumps/placement.ts";
import "../../sound/soundCues.ts";
import { setEditMode } from "../editMode.ts";
import { inHandyUnits } from "../handyUnit.ts";
import { selection } from "../selection.ts";
import { setAnnotationsEnabled } from "../showContributions.ts";
import { type AudioObject, audioObjects } from "./audioObjects.ts";
import { liveObject } from "./drawObjects.ts";
import { makeLookFields } from "./editor/lookFields.ts";
import { usualExtent } from "./objectShape.ts";
import "./moveObjects.ts";
import "./objectHands.ts";
import "./playObjects.ts";
import "./selectionBox.ts";

/**
 * What this page sends to the room. The tests that read it empty it themselves.
 */
const told = openLineForTests();
/**
 * The sources of the sounds begun, in their order.
 */
const begun: string[] = [];
/**
 * The keys of what sounds now. A key that is missing has ended.
 */
const voices = new Set<string>();
// Makes no sound: it notes the source and the key, and announces that playing has begun.
defineCue("cueAudio", {
  fire({ src, uid }) {
    begun.push(String(src));
    voices.add(String(uid));
    announce("velmora:audio", { uid, state: "play" });
  },
});
// Lets the engine find and stop these voices like other sounds, so that an ending shows as a key
// gone from the set.
registerSounds({ keys: () => voices, stop: (key) => voices.delete(key) });

/**
 * The path is the id, so that begun names the object. Fields given in more replace whole fields: a
 * new placement has to name its extent again.
 */
const object = (id: string, x: number, more: Partial<AudioObject> = {}): AudioObject => ({
  id,
  kind: "audioObject",
  scope: "shared",
  createdAt: 0,
  updatedAt: 0,
  anchor: { mode: "scroll" },
  placement: { space: "score", x, y: 10, extent: 100 },
  trigger: { type: "audio", source: { path: id }, playheadTrigger: true },
  ...more,
});
const xOf = (id: string) => audioObjects.get(id)!.placement.x;
const frame = () => runFrame(performance.now());

let visit = 0;

/** A drawing in millimetres, half of which are a world unit. Four world units are a pixel, and two a step of the grid. */
beforeEach(async () => {
  // What still sounds from the test before is stopped before the list is emptied.
  stopAllSounds();
  begun.length = 0;
  // A new name for each test. Messages have to carry it, as those for another project are dropped.
  project.currentProject = `hall ${++visit}`;
  await reachMoment("opening");
  await openScore("", { scoreWidth: 2000 });
  await reachMoment("drawn");
  // The room's list, empty here, is heard before the three objects are put.
  const answer = { type: "audio_object_list_response", project: project.currentProject, items: [] };
  handleSocketMessage(JSON.stringify(answer));
  for (const [id, x] of Object.entries({ one: 200, two: 600, three: 1000 })) audioObjects.put(object(id, x));
  // Drawing follows a change only with a frame, so tests wait for one before they look at live
  // objects.
  await frame();
  jump(0);
  setEditMode(false);
});

test("the playhead plays what lies in its way, and no edit ends the sound", async () => {
  // The step from 190 to 210 crosses the left edge at 200.
  play(190, 210);
  expect([begun, [...voices]]).toEqual([["one"], ["trigger-one"]]);
  const { trigger, placement } = audioObjects.get("one")!;
  const [body, untouched] = [liveObject("one")!.body, liveObject("two")!.trimmings.firstChild];
  audioObjects.change("one", { trigger: { ...trigger, source: { path: "new" } } });
  // The object now reaches from 150 to 450, so the sound begun at 200 still lasts at 440 and is
  // over at 460.
  audioObjects.change("one", { placement: { ...placement, x: 150, extent: 300 } });
  await frame();
  play(230, 440);
  expect([...voices]).toEqual(["trigger-one"]);
  // An edit of one object leaves the drawn parts of another as they were, the very same nodes.
  expect(liveObject("two")!.trimmings.firstChild).toBe(untouched);

  play(460);
  expect(voices.size).toBe(0);
  await frame();
  jump(0);
  play(140, 160);
  // The new source is heard only at the next start, and the body is still the same element after
  // all edits.
  expect([begun, liveObject("one")!.body]).toEqual([["one", "new"], body]);
});

test("nothing sounds for having been put under the playhead, and what goes falls silent", async () => {
  jump(800);
  Object.assign(transport, { isPlaying: true });
  onTestFinished(() => void Object.assign(transport, { isPlaying: false }));
  project._projectLoaded = true;
  // Without an extent the usual one counts, 160 world units here, so this object reaches from 790
  // to 950 around the playhead at 800. The late one reaches from 780 to 880.
  audioObjects.change("one", { placement: { space: "score", x: 790, y: 10 } });
  audioObjects.put(object("late", 780));
  await frame();
  play(801, 802);
  expect(begun).toEqual([]);
  // The playhead crosses the left edge of the third object, at 1000, which begins it as usual.
  play(1010);
  expect(begun).toEqual(["three"]);
  audioObjects.remove("three");
  await frame();
  expect([voices.size, liveObject("three")]).toEqual([0, undefined]);
});

test("the playhead plays nothing that is hidden, and what sounds already comes to its end", async () => {
  play(190, 210);
  setAnnotationsEnabled(false);
  // At 220 the playhead is still within the first object, which ends at 300.
  play(220);
  expect([...voices]).toEqual(["trigger-one"]);
  play(310);
  expect(voices.size).toBe(0);
  await frame();
  // The left edge at 600 is crossed while the objects are hidden. Showing them at 610, inside the
  // second object, does not begin it afterwards.
  play(590, 610);
  setAnnotationsEnabled(true);
  play(620, 990, 1010);
  expect(begun).toEqual(["one", "three"]);
});

/**
 * Presses the middle of an element, moves by pixels and lets go. Without a distance no move is
 * sent, which makes it a mere press. The events go straight to the element, whatever lies above
 * it.
 */
function drag(area: Element, dx: number, dy = 0, shiftKey = false): void {
  const { left, top, width, height } = area.getBoundingClientRect();
  const [x, y] = [left + width / 2, top + height / 2];
  const point = (type: string, clientX: number, clientY: number) =>
    area.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, clientY, pointerId: 1, shiftKey }));
  point("pointerdown", x, y);
  if (dx || dy) point("pointermove", x + dx, y + dy);
  point("pointerup", x + dx, y + dy);
}

test("chosen objects move together from grid to grid, and one step takes them back", async () => {
  // Outside the edit mode a drag moves nothing.
  drag(liveObject("one")!.body, 20);
  expect(xOf("one")).toBe(200);
  setEditMode(true);
  drag(liveObject("one")!.body, 0);
  drag(liveObject("two")!.body, 0, 0, true);
  expect([...selection]).toEqual(["one", "two"]);
  // 10.5 pixels are 42 world units, or 21 steps of the grid. Both chosen objects go that far, and
  // the third stays.
  drag(liveObject("two")!.body, 10.5);
  expect(["one", "two", "three"].map(xOf)).toEqual([242, 642, 1000]);
  audioObjects.undo();
  expect(["one", "two", "three"].map(xOf)).toEqual([200, 600, 1000]);
});

test("near an end of the window a hand sees further, on its own screen alone", async () => {
  setEditMode(true);
  const { body } = liveObject("one")!;
  const point = (type: string, clientX: number) =>
    body.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, clientY: 10, pointerId: 1 }));
  const along = placedAlong();
  // The press lies 100 pixels from the right end of the window, and the move takes the hand right
  // up to it.
  point("pointerdown", innerWidth - 100);
  point("pointermove", innerWidth);
  const start = performance.now();
  // The frames get times of their own, so the score runs on for 100 ms however fast the test is.
  for (const ms of [0, 50, 100]) await runFrame(start + ms);
  const seen = along - placedAlong();
  expect(seen).toBeGreaterThan(50);
  point("pointerup", innerWidth);
  // Letting go brings the view back to where it was, and the playhead has not moved at all.
  expect([placedAlong(), transport.playheadX]).toEqual([along, 0]);
  // Four world units are a pixel.
  expect(Math.abs(xOf("one") - 200 - (100 + seen) * 4)).toBeLessThan(5);
});

test("a new sound is as large on a score of millimetres as on one of pixels", () => {
  const { height, waveformWidth } = makeLookFields({}).read();
  expect([height, waveformWidth, usualExtent()].map(inHandyUnits)).toEqual([120, 100, 400]);
  // 120 handy units are 48 world units on this score, so one handy unit is 0.4 of a world unit.
  expect(height).toBe(48);
});

// Each row gives a name, the look of the object, the part that is gripped, the way of the hand in
// pixels and what the object must then hold. The right edge and the line change the extent and
// leave the place; the upper edge changes y and leaves the extent.
test.each<[string, AudioObject["waveform"], string, [number, number], Partial<AudioObject>]>([
  ["its right edge", {}, "right", [25, 0], { placement: { space: "score", x: 200, y: 10, extent: 198 } }],
  ["its upper edge", {}, "top", [0, -10], { placement: { space: "score", x: 200, y: -28, extent: 100 } }],
  [
    "its line",
    { displayMode: "waveform-line" },
    "end",
    [-50, 0],
    { placement: { space: "score", x: 200, y: 10, extent: 48 } },
  ],
])("a hand stretches an object at %s", async (_, waveform, edge, [dx, dy], changed) => {
  audioObjects.change("one", { waveform: waveform! });
  // The handles are looked up in the drawing, so the new look has to be drawn first.
  await frame();
  setEditMode(true);
  const { trimmings } = liveObject("one")!;
  drag(trimmings.querySelector(edge === "end" ? ".vlm-audio-end-handle" : `[data-edge="${edge}"]`)!, dx, dy);
  expect(audioObjects.get("one")).toMatchObject(changed);
});

/**
 * Takes a message in as if the room had sent it.
 */
const hear = (message: object) => handleSocketMessage(JSON.stringify(message));

function tap(area: Element): void {
  for (const type of ["pointerdown", "pointerup"])
    area.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1 }));
}

test("a tap sounds here once, although the room tells everybody of it, and others hear of it once", async () => {
  told.length = 0;
  tap(liveObject("one")!.body);
  // The message goes out only after an asynchronous start, so the test waits for it.
  await expect.poll(() => told).toHaveLength(1);
  const [own] = told;
  expect(own).toMatchObject({ type: "audio_object_trigger", id: "one" });
  // The room sends the page its own message back. It bears the page's own name and begins nothing
  // more.
  hear(own!);
  expect(begun).toEqual(["one"]);
  hear({ ...own, id: "two", page: "another" });
  expect(begun).toEqual(["one", "two"]);
  // A stop from another page ends the object it names and leaves the other sounding.
  hear({ type: "audio_object_stop", project: project.currentProject, id: "two", page: "another" });
  expect([...voices]).toEqual(["trigger-one"]);
});

test("who does not play a sound sees it until it is over, or is stopped for all by a double tap", async () => {
  // Gives the object to another player, so that a tap here is only shown. Without a duration the
  // synth names none, and the mark stays until a stop.
  const change = async (dur?: number) => {
    const synth = { ...(dur && { dur }) };
    audioObjects.change("one", { playbackClients: ["ben"], trigger: { type: "synth", synth } });
    await frame();
    told.length = 0;
  };
  const { holder, body } = liveObject("one")!;
  const isHeardElsewhere = () => holder.classList.contains("is-heard-elsewhere");
  await change(0.4);
  tap(body);
  await expect.poll(isHeardElsewhere).toBe(true);
  await expect.poll(isHeardElsewhere).toBe(false);
  await change();
  tap(body);
  await expect.poll(isHeardElsewhere).toBe(true);
  tap(body);
  tap(body);
  expect([begun, isHeardElsewhere()]).toEqual([[], false]);
  // The list was emptied before the first tap, so the two later taps together sent one stop and no
  // second start.
  expect(told.map(({ type }) => type)).toEqual(["audio_object_trigger", "audio_object_stop"]);
});

test("performers who are chosen in the list play a shared sound alone", async () => {
  const [one, two] = [liveObject("one")!, liveObject("two")!];
  // This page is ana, and ben is the only other performer present.
  Object.assign(identity, { localClientName: "ana", clients: [{ name: "ana" }, { name: "ben" }] });
  onTestFinished(() => {
    selectedClients.clear();
    Object.assign(identity, { localClientName: undefined, clients: [] });
  });
  // Hides the imported play inside this test: it taps the first object and gives back the first
  // message sent.
  const play = async () => {
    told.length = 0;
    tap(one.body);
    await expect.poll(() => told).toHaveLength(1);
    return told[0]!;
  };
  // Ten seconds of silence: 480000 samples at 48000 a second.
  audioBufferCache.set("one.wav", new AudioBuffer({ length: 480_000, sampleRate: 48_000 }));
  // The second name belongs to nobody present, and the message leaves it out.
  selectedClients.add("ben").add("gone");
  const message = await play();
  expect(message).toMatchObject({ type: "audio_object_trigger", targetClients: ["ben"] });
  expect([begun, one.holder.classList.contains("is-heard-elsewhere")]).toEqual([[], true]);
  // While the object is marked as heard elsewhere, a further tap stops it.
  expect(await play()).toMatchObject({ type: "audio_object_stop" });

  for (const targetClients of [["ben"], ["ana", "ben"]]) {
    // Looked at before each message, so the second round also proves that the message for ben
    // alone began nothing here.
    expect(begun).toEqual([]);
    hear({ ...message, id: "two", page: "another", targetClients });
  }
  expect(begun).toEqual(["two"]);
  expect(two.holder.classList.contains("is-heard-elsewhere")).toBe(false);
  selectedClients.delete("ben");
  // The absent name is still chosen, but with nobody present among the chosen the message names no
  // players, and the sound plays here too.
  expect(await play()).not.toHaveProperty("targetClients");
  expect(begun).toEqual(["two", "one"]);
});
