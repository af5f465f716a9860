/*
 * Plays fades on small scores and reads the resulting opacity from the elements' inline styles.
 * Most tests open a score, bring the playhead to a place by playing or jumping, let animation time
 * go by with `pass`, and compare. Together they cover the course of each mode, what jumps and
 * rewinds do, fades fired by hand, stops and resets, and pages that join a room late.
 */
import { expect, test, vi } from "vitest";
import { writeMessage } from "../../../common/messages.ts";
import { pass, testInOwnTime } from "../../animation/animationForTests.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { resetAllAnimations } from "../../animation/resets.ts";
import { set } from "../../control/paramBus.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { checkCueTriggers } from "../../engine/checkCueTriggers.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { updateCueElement } from "../../engine/registerCue.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import { movePlayhead, relocate } from "../../transport/jumps/relocate.ts";
import "../../engine/joinWaiting.ts";
import "../../engine/stopCue.ts";
import "./fade.ts";

openLineForTests();
testInOwnTime();

const at = (x: number, id: string, cue = "", more = "") =>
  `<rect id="${id}" ${cue && `data-velmora="${cue}"`} x="${x}" width="20" height="20" ${more}/>`;
/**
 * An element without an inline opacity also reads as 0 here, since an empty string converts to 0.
 */
const opacity = (id: string) => Math.round(Number(document.getElementById(id)!.style.opacity) * 100) / 100;

// `waits` is the opacity before the playhead arrives, and `seen` gives it by seconds after. Fading
// out from 1 to 0.2 over 2 s, for example, passes 0.6 at 1 s.
test.each<[cue: string, waits: number, seen: Record<number, number>]>([
  ["fade()", 0, { 0: 0, 0.5: 0.5, 1: 1, 9: 1 }],
  ["fade(mode:OUT, dur:2, to:0.2)", 1, { 1: 0.6, 2: 0.2 }],
  ["fade(target:inout, delay:0.5)", 0, { 0.5: 0, 1.5: 1, 2.5: 0 }],
  ["fade(mode:pulse, from:0.5)", 0.5, { 1: 1, 2: 0.5, 2.5: 0.75 }],
  ["fade(mode:stop)", 0, { 1: 0 }],
  ["fade(dur:follow(knob.t), from:follow(knob.t))", 1, { 0: 0.5, 15: 0.75, 30: 1 }],
])("%s", async (cue, waits, seen) => {
  set("knob.t", 0.5);
  await openScore(at(100, "a", cue, 'style="opacity:1"'));
  expect(opacity("a")).toBe(waits);
  play(50, 110);
  let before = 0;
  const found: Record<number, number> = {};
  // Whole-number keys are listed before fractions such as 0.5, so the times need sorting for each
  // step to go forward.
  for (const time of Object.keys(seen)
    .map(Number)
    .sort((a, b) => a - b)) {
    await pass(time - before);
    before = time;
    found[time] = opacity("a");
  }
  expect(found).toEqual(seen);
});

/**
 * Two cues elsewhere on the score fade the same element: in at 100, out at 300.
 */
const MOON =
  at(100, "rise", "fade(target:moon)") + at(300, "set", "fade(target:moon, mode:out)") + at(500, "moon");

test("an element looks as the last fade behind the playhead has left it, wherever the playhead jumps", async () => {
  await openScore(MOON);
  // Before 100 the moon waits at 0 for its first fade, between the cues it is fully in, and past
  // 300 it is out.
  const seen = [0, 200, 400, 200, 50].map((x) => {
    jump(x);
    return opacity("moon");
  });
  expect(seen).toEqual([0, 1, 0, 1, 0]);
  play(50, 110);
  await pass(0.5);
  // The same fade is still the last one behind the playhead, so the jump lets it run on from 0.5.
  jump(120);
  expect(opacity("moon")).toBe(0.5);
  await pass(0.5);
  expect(opacity("moon")).toBe(1);
  jump(90);
  expect(opacity("moon")).toBe(0);
  play(110);
  await pass(1);
  expect(opacity("moon")).toBe(1);
  // After a rewind even a fade behind the playhead waits again, which is why the moon is at 0
  // although 150 lies past its cue.
  relocate({ x: 150, cause: "rewind" });
  play(150);
  expect(opacity("moon")).toBe(0);
});

test("a fade that was jumped over is where it would be had it been played", async () => {
  Object.assign(transport, { duration: 10_000, speedMultiplier: 1 });
  await openScore(at(100, "slow", "fade(dur:4)") + at(100, "lamp", "fade(mode:pulse, dur:4)") + at(300, "x"));
  // The playhead lands 100 units past both cues, which is 1 s of playing at this tempo and so a
  // quarter of a 4 s pass.
  jump(200);
  expect([opacity("slow"), opacity("lamp")]).toEqual([0.25, 0.25]);
  // Eight seconds in, the single fade is long over and the pulse has just finished its round of 4
  // s up and 4 s down.
  await pass(7);
  expect([opacity("slow"), opacity("lamp")]).toEqual([1, 0]);
  // Going back before the cues makes both wait again, so the next jump has to work out their state
  // afresh: 800 units, or 8 s.
  jump(50);
  jump(900);
  expect([opacity("slow"), opacity("lamp")]).toEqual([1, 0]);
  transport.speedMultiplier = -1;
  movePlayhead(50);
  checkCueTriggers();
  expect(opacity("slow")).toBe(0);
});

test("what starts by itself or by hand is left to it", async () => {
  await openScore(
    at(300, "auto", "fade(trig:auto)") + at(300, "hand", "fade(trig:manual, dur:4)") + at(400, "bare"),
  );
  fireCue("fade(mode:pulse, dur:4)", { element: document.getElementById("hand") });
  fireCue("fade(target:bare, mode:out)", { force: true });
  await pass(1);
  // All the cues lie ahead of 200, but fades begun by themselves or by hand are not made to wait
  // again. The pulse goes on to 2 s of its 4 s pass, hence 0.5.
  jump(200);
  await pass(1);
  expect([opacity("auto"), opacity("hand"), opacity("bare")]).toEqual([1, 0.5, 0]);
});

test("a fade ends after its time, also where it has been fired again", async () => {
  await openScore(at(100, "a", "fade(mode:pulse, from:0.5, time:0.1)"));
  play(50, 110);
  await pass(1);
  fireCue("fade(mode:pulse, from:0.5, time:0.1)", { element: document.getElementById("a"), force: true });
  await pass(1);
  expect(opacity("a")).toBe(1);
  // No animation time is passed here, so the return to 0.5 comes from the end that `time:` sets
  // and not from the pulse swinging back.
  await vi.waitFor(() => expect(opacity("a")).toBe(0.5));
  await pass(1);
  expect(opacity("a")).toBe(0.5);
});

test("a stop cue holds a fade where it is, and a reset of all animations brings it to where it belongs", async () => {
  await openScore(MOON);
  play(50, 110);
  await pass(0.5);
  fireCue("stop(uid:moon)", { force: true });
  await pass(9);
  expect(opacity("moon")).toBe(0.5);
  // With so long a score, the 20 units from the cue to the playhead take far more than the fade's
  // one second, so it belongs at its end.
  Object.assign(transport, { duration: 1e6, speedMultiplier: 1 });
  resetAllAnimations();
  play(120);
  expect(opacity("moon")).toBe(1);
});

test("a page that comes late joins a fade where the room has it", async () => {
  await openScore(at(100, "a", "fade(mode:inout, dur:2)"));
  // A round lasts 4 s, there and back. Phase 0.75 is 3 s in, halfway back, and one more second
  // ends it at 0.
  velmoraAnimRegistry["a"]!.cfg._start({ phase: 0.75 });
  expect(opacity("a")).toBe(0.5);
  await pass(1);
  expect(opacity("a")).toBe(0);
});

test("who comes late waits with the others for a fade, and sees nothing of one that was called off", async () => {
  const text = "fade(dur:0.1, tdelay:2)";
  await openScore(at(100, "late", text) + at(100, "never", text));
  project.currentProject = "piece";
  jump(900);
  await reachMoment("playable");
  const now = performance.now();
  handleSocketMessage(writeMessage("time_pong", { t0: now, serverNow: now }));
  // The wait of 2 s began 1950 ms ago, so about 50 ms of it are left for this page.
  const told = { kind: "waiting", cue: parseCueToAST(text), since: now - 1950 };
  const cues = [
    { ...told, element: "late" },
    { ...told, element: "never", isOver: true },
  ];
  handleSocketMessage(writeMessage("standing_cues", { project: "piece", cues }));
  expect([opacity("late"), opacity("never")]).toEqual([0, 0]);
  // The delay runs out in real time while the fade itself needs `pass`, so each try moves the
  // animation a little.
  await vi.waitFor(async () => {
    await pass(0.1);
    expect(opacity("late")).toBe(1);
  });
  expect(opacity("never")).toBe(0);
});

test("an element whose fade is taken away stands as it was drawn", async () => {
  await openScore(at(100, "a", "fade()", 'style="opacity:0.7"'));
  // The waiting fade had put the element at 0; replacing its cue must bring back the drawn 0.7 and
  // free the registry entry.
  updateCueElement(document.getElementById("a"), "osc(addr:x)");
  expect([opacity("a"), velmoraAnimRegistry["a"]]).toEqual([0.7, undefined]);
});

test("what is not found changes nothing, also where a uid names something", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  await openScore(at(100, "a"));
  fireCue("fade(target:nowhere, uid:a)", { force: true });
  // Compared as raw text, because the `opacity` helper would give 0 for an untouched element too.
  expect(document.getElementById("a")!.style.opacity).toBe("");
  expect(warn).toHaveBeenCalledWith("[cueFade] No valid target, aborting.");
  // With no `target:` the uid does name the element, and the fade begins at 0.
  fireCue("fade(uid:a)", { force: true });
  expect(opacity("a")).toBe(0);
});
