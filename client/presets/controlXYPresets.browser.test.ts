/*
 * Plays pads through recalls, glides, sequences and scenes on a clock moved by hand, and checks
 * both where the handles stand and what the room is told. Before each test there are two pads and
 * two presets, "far" and "near". Messages handed to `handleSocketMessage` stand for other pages.
 * What this page sends gathers in `told`, from which `said` and `recalls` pick the preset
 * messages.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../core/frame.ts";
import { ofItself } from "../core/happening.ts";
import { openLineForTests } from "../core/openLineForTests.ts";
import { handleSocketMessage } from "../core/room.ts";
import { asMet, beginPassage } from "../transport/jumps/eventIdentity.ts";
import { generate, padPresets, scenes } from "./controlXYPresets.ts";
import { saveByKind } from "./items/itemEdits.ts";
import { openItemsForTests } from "./items/openItemsForTests.ts";
import { addPadsForTests, type PadPlaces } from "./padsForTests.ts";

const told = openLineForTests();

let places: PadPlaces;

beforeEach(async () => {
  // Animation frames are not among the faked clocks: a test has to run each frame itself, as
  // `pass` does.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance", "Date"] });
  vi.spyOn(console, "warn").mockImplementation(() => {});
  places = addPadsForTests("pad", "other");
  await openItemsForTests();
  saveByKind("preset", "far", {
    pad: { a: { x: 1, y: 1 }, b: { x: 0.5, y: 0 } },
    other: { a: { x: 1, y: 0 } },
  });
  saveByKind("preset", "near", { pad: { a: { x: 0.2, y: 0.2 } } });
});
afterEach(() => {
  padPresets.stopSequence();
  vi.useRealTimers();
});

/**
 * Across place of one handle, read from the live pads. It is undefined for a pad or handle that
 * isn't there.
 */
const x = (pad = "pad", handle = "a") => places[pad]?.[handle]?.x;
const said = () => told.flatMap((message) => (message.type === "xy_preset_sync" ? [message] : []));
const recalls = () => said().filter(({ action }) => action === "recall");

/**
 * Moves the clock first and then runs a single frame at the new time. A glide is therefore worked
 * out in one go for that moment, not in small steps.
 */
async function pass(ms: number): Promise<void> {
  vi.advanceTimersByTime(ms);
  await runFrame(performance.now());
}

test("a preset glides to its place, unless a later one takes the pad", async () => {
  // Halfway through 2 s, a has gone from 0 to 0.5 of its way to 1, and b to 0.25 of its way to
  // 0.5.
  padPresets.recall("far", { dur: 2, ease: "linear" });
  await pass(1000);
  expect([x(), x("pad", "b"), x("other")]).toEqual([0.5, 0.25, 0.5]);
  // "near" names only handle a and has no duration, so a jumps to 0.2. The others stay where the
  // broken glide left them, even a second later.
  padPresets.recall("near");
  await pass(1000);
  // All that set out together stops together.
  expect([x(), x("pad", "b"), x("other")]).toEqual([0.2, 0.25, 0.5]);
  expect(recalls()).toMatchObject([
    { name: "far", dur: 2, own: true, rests: { other: { handles: { a: { x: 1, y: 0 } } } } },
    { name: "near", dur: 0, own: true },
  ]);
  // Limited to b, which jumps to 0.5. Handle a keeps its 0.2, and the message carries b alone.
  padPresets.recall("far", { handles: ["b"] });
  expect([x(), x("pad", "b"), x("other")]).toEqual([0.2, 0.5, 0.5]);
  expect(recalls().at(-1)).toMatchObject({ positions: { pad: { b: { x: 0.5, y: 0 } } } });
  expect(padPresets.recall("nowhere")).toBe(false);
});

test("what a hand takes stays with it, on whichever page, and the rest goes on", async () => {
  // The clock of the next test begins anew, and a hand would be remembered.
  places = addPadsForTests("grasped");
  const hear = (type: string, fields: object) =>
    handleSocketMessage(JSON.stringify({ type, kind: "xy", uid: "grasped", handleId: "a", ...fields }));
  const both = () => [x("grasped"), x("grasped", "b")];
  const glide = () =>
    padPresets.tweenTo({ grasped: { a: { x: 1, y: 1 }, b: { x: 1, y: 1 } } }, { dur: 2, ease: "linear" });
  await pass(1000);
  glide();
  await pass(100);
  // It was said before they set out.
  hear("pos_sync", { x: 0.9, y: 0, at: performance.now() - 200 });
  // The word is dated 900 (1100 less 200) and the glide set out at 1000, so it takes nothing away.
  // Halfway through, both stand at 0.5.
  await pass(900);
  expect(both()).toEqual([0.5, 0.5]);
  // This one comes while the glide is running: a drops out at 0.5, and b goes on to 1.
  hear("pos_sync", { x: 0.9, y: 0 });
  await pass(1000);
  expect(both()).toEqual([0.5, 1]);

  // A held handle is passed over by a jump as well: b goes to 0 and a stays.
  hear("hold_sync", { isHeld: true });
  padPresets.tweenTo({ grasped: { a: { x: 0, y: 0 }, b: { x: 0, y: 0 } } }, { dur: 0 });
  expect(both()).toEqual([0.5, 0]);
  // Said by the clock of a server that has been started anew since.
  hear("hold_sync", { isHeld: false, at: performance.now() + 60_000 });
  await pass(1);
  // The release is dated a minute ahead. Taken at its word, a would count as in hand after this
  // glide set out and would never leave 0.5.
  glide();
  await pass(2000);
  expect(both()).toEqual([1, 1]);
});

test("what all pages recall at a cue moves the pads once, whichever comes to it first", async () => {
  const hear = (fields: object) => handleSocketMessage(JSON.stringify(fields));
  hear({ type: "sync" });
  // Acts as the score does when it meets a cue. The recall then carries the event and `own:
  // false`, by which pages know the same cue again.
  const meet = () =>
    ofItself(() => asMet("cue", () => padPresets.recall("far", { dur: 2, ease: "linear" }), 500));
  meet();
  const [said] = recalls();
  expect(said).toMatchObject({ event: { cue: "cue" }, own: false });
  await pass(1000);
  // It was on its way for long.
  hear({ ...said, at: performance.now() });
  // The echo must not begin the glide anew. Set out again from 0.5 at this moment, x would be at
  // 0.75 after the next second, not at 1.
  await pass(1000);
  expect(x()).toBe(1);
  // In a loop, the score comes to it again.
  padPresets.recall("near");
  hear({ type: "sync" });
  beginPassage();
  // One more in `count` makes it the next passage, so it is news again. Here the room's word comes
  // before this page meets the cue.
  hear({ ...said, event: { ...said!.event, count: said!.event!.count + 1 }, at: performance.now() });
  meet();
  await pass(2000);
  expect(x()).toBe(1);
  // The first "far" and "near" are all that was sent: the second time round, this page found the
  // cue already done.
  expect(recalls()).toHaveLength(2);
});

test("what others recall is followed from when they did, and not sent back", async () => {
  const hear = (fields: object) =>
    handleSocketMessage(
      JSON.stringify({ type: "xy_preset_sync", action: "recall", name: "theirs", ...fields }),
    );
  // The unreadable handle and the unknown pad are passed over, and the good handle beside them
  // still moves.
  const positions = { pad: { a: { x: 1, y: 1 }, b: "rubbish" }, unknown: { a: { x: 0, y: 0 } } };
  hear({ dur: 1, ease: "linear", positions, own: true });
  await pass(500);
  expect([x(), x("pad", "b")]).toEqual([0.5, 0]);
  await pass(500);
  expect(x()).toBe(1);
  // Without a duration the move is made at once, before any frame.
  hear({ positions: { pad: { a: { x: 0.1, y: 0 } } }, own: true });
  expect(x()).toBe(0.1);
  expect(recalls()).toEqual([]);
});

test("a sequence keeps its time, loops as often as it says, and never floods the room", async () => {
  const names: string[] = [];
  const leave = new AbortController();
  addEventListener("controlxy:sequenceStep", (event) => names.push((event as CustomEvent).detail.preset), {
    signal: leave.signal,
  });
  // "near" takes its 1 s from the call and "far" has its own 0.5 s. One round lasts 1.5 s, with
  // steps at 0, 1000, 1500 and 2500 ms, and the second round ends at 3000.
  padPresets.defineSequence("swell", ["near", { preset: "far", dur: 0.5 }], { loop: 2 });
  padPresets.playSequence("swell", { dur: 1 });
  expect(names).toEqual(["near"]);
  vi.advanceTimersByTime(2999);
  expect(names).toEqual(["near", "far", "near", "far"]);
  expect(padPresets.getActiveSequence()).not.toBeNull();
  vi.advanceTimersByTime(1);
  expect(padPresets.getActiveSequence()).toBeNull();

  await pass(0);
  names.length = 0;
  // Steps without length at a hundredfold speed would otherwise follow without a pause. Twenty in
  // 999 ms is what one every 50 ms gives, from 0 to 950.
  padPresets.playSequence("swell", { dur: 0, loop: true, speed: 100 });
  vi.advanceTimersByTime(999);
  expect(names).toHaveLength(20);
  // The listener sits on the window and would outlive this test.
  leave.abort();
});

test("what stops half way stands at the same place on every page", async () => {
  padPresets.defineSequence("slow", ["far"]);
  padPresets.playSequence("slow", { dur: 2, ease: "linear" });
  await pass(500);
  // The frame of a page may come long after the word.
  vi.advanceTimersByTime(100);
  // The last frame ran at 500 ms and showed 0.25, but the stop comes at 600 ms. All pages have to
  // rest at 600 / 2000 = 0.3.
  padPresets.stopSequence();
  await pass(500);
  expect(x()).toBeCloseTo(0.3);
  expect(said().at(-1)).toMatchObject({
    action: "stop",
    rests: { other: { handles: { a: { x: 0.3 } } } },
  });

  // Sets out from 0.3 with 0.7 to go, so a stop from the room after half the time leaves it at 0.3
  // + 0.35 = 0.65.
  padPresets.recall("far", { dur: 1, ease: "linear" });
  await pass(500);
  handleSocketMessage('{"type":"xy_preset_sync","action":"stop","name":"","own":true}');
  await pass(500);
  expect(x()).toBeCloseTo(0.65);
});

test("a performer stops for all what a cue has begun for all", () => {
  padPresets.defineSequence("swell", ["near"], { loop: true });
  ofItself(() => padPresets.playSequence("swell"));
  ofItself(() => padPresets.stopSequence());
  ofItself(() => padPresets.playSequence("swell"));
  // Called outside `ofItself`, so it counts as the performer's doing and is sent with `own: true`.
  // The stop two lines above was the score's.
  padPresets.stopSequence();
  // Steps are left out, so that only beginnings and endings are compared.
  const words = said().filter(({ action }) => action !== "step");
  expect(words.map(({ action, name, own = false }) => [action, name, own])).toEqual([
    ["play", "swell", false],
    ["stop", "swell", false],
    ["play", "swell", false],
    ["stop", "swell", true],
  ]);

  // A stop from the room without `own` also ends a sequence that the score began here.
  ofItself(() => padPresets.playSequence("swell"));
  handleSocketMessage('{"type":"xy_preset_sync","action":"stop","name":"swell"}');
  expect(padPresets.getActiveSequence()).toBeNull();
});

test("a scene brings back the pads and what their launchers held", () => {
  saveByKind("launcher", "pad", { banks: [{ name: "one" }] });
  scenes.saveScene("opening");
  saveByKind("launcher", "pad", { banks: [] });
  padPresets.recall("far");
  // The scene was saved with the pad at 0 and one bank. Both were changed since, so finding them
  // again shows that the scene holds its own copy.
  expect(scenes.recallScene("opening")).toBe(true);
  expect(x()).toBe(0);
  expect(scenes.getScene("opening")).toMatchObject({ launchers: { pad: { banks: [{ name: "one" }] } } });
  expect(recalls()).toHaveLength(2);
});

test("a pattern becomes presets of one handle, and a sequence of them", () => {
  generate("Circle", "round", { uid: "pad", handleId: "a", steps: 4 });
  // Step names count from 0, so `round_1` is the second point. Four steps of 0.5 s make a round of
  // 2 s.
  expect(padPresets.getSequence("round")).toEqual({
    steps: [0, 1, 2, 3].map((index) => ({ preset: `round_${index}`, dur: 0.5 })),
    loop: true,
  });
  expect(padPresets.get("round_1")).toMatchObject({ pad: { a: { x: 0.95, y: 0.5 } } });
});
