/*
 * Two kinds of cue are given a behaviour that moves nothing and only notes each run it begins, so
 * the tests see when runs start, rest and end. Scores of small rectangles are opened, and the
 * playhead, hits, device events and calls in the name of another page act on them. The tests then
 * compare the list of runs, the arm states and the inline opacity. Leadership is replaced by a
 * variable, which tells whether a hand here has taken the lead.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { registerSignalTrigger } from "../control/signalTriggers.ts";
import { makeScope } from "../core/scope.ts";
import { announce } from "../core/windowEvents.ts";
import { updateCueElement } from "../engine/registerCue.ts";
import { jump, openScore, play } from "../engine/scoreForTests.ts";
import { replaceDrawingScope } from "../state/project.ts";
import { makeTestRun } from "./animationForTests.ts";
import { applyRemoteArmSync } from "./arming/arming.ts";
import { defineElementCue } from "./elementCue.ts";
import { setLeadership } from "./leadership.ts";
import { velmoraAnimRegistry } from "./registry.ts";
import { resetAllAnimations } from "./resets.ts";

/** What each begun run does now, by its uid and the phase it began at. */
const begun: { name: string; run: ReturnType<typeof makeTestRun> }[] = [];
let ledBy: "nobody" | "here" | "others" = "nobody";

for (const type of ["cueO2P", "cueRotate"] as const)
  defineElementCue(type, {
    plan: () => ({ mode: "" }),
    // Reports its phase at once, as channel `t`, so that a signal trigger could react to a run
    // that joins others in the middle.
    begin({ cfg, resumeAt, report }) {
      const t = resumeAt?.phase ?? 0;
      report(t, { t });
      const run = makeTestRun();
      begun.push({ name: resumeAt === null ? cfg.uid : `${cfg.uid}@${t}`, run });
      return run;
    },
  });
setLeadership({
  isLeader: () => ledBy === "here",
  isFollower: () => ledBy === "others",
  take() {
    ledBy = "here";
  },
});

beforeEach(() => {
  // Emptied in place, since `runs` and the behaviour above share this one array.
  begun.length = 0;
  ledBy = "nobody";
  replaceDrawingScope(makeScope());
});
afterEach(() => replaceDrawingScope(null));

const runs = () => begun.map(({ name, run }) => `${name} ${run.state}`);
const stateOf = (uid: string) => velmoraAnimRegistry[uid]?.cfg._armState;
const opacityOf = (id: string) => document.getElementById(id)!.style.opacity;
const hit = (id: string) => document.getElementById(id)!.dispatchEvent(new CustomEvent("velmora-hit"));
const at = (x: number, id: string, cue: string, more = "") =>
  `<rect id="${id}" data-velmora="${cue}" x="${x}" width="20" height="20" ${more}/>`;

test("what its cue starts is taken back when the playhead returns, and starts again", async () => {
  await openScore(at(100, "a", "o2p(trig:playhead)") + at(300, "b", "o2p(trig:auto)"));
  expect(runs()).toEqual(["b runs"]);
  play(50, 110);
  expect(runs()).toEqual(["b runs", "a runs"]);
  // At 50 the playhead is before `a` but has never reached `b` at 300, which started with the
  // score and runs on.
  jump(50);
  expect(runs()).toEqual(["b runs", "a ended"]);
  play(110);
  expect(runs()).toEqual(["b runs", "a ended", "a runs"]);
  resetAllAnimations();
  // Both are taken back, but only `b` begins again without a playhead.
  expect(runs()).toEqual(["b ended", "a ended", "a ended", "b runs"]);
});

test("copies that bear one uid are all taken back with the playhead", async () => {
  await openScore(at(100, "a", "o2p(uid:x, trig:playhead)") + at(120, "b", "o2p(uid:x, trig:playhead)"));
  play(50, 150);
  expect(runs()).toEqual(["x runs", "x runs"]);
  jump(0);
  // The registry has one key for the name they share, yet neither copy may go on.
  expect(runs()).toEqual(["x ended", "x ended"]);
});

test("an armed animation waits for its cue, then for a hand, and again after the playhead has returned", async () => {
  await openScore(at(100, "a", "o2p(trig:playhead, init:armed(0.5))", 'style="opacity:0.9"'));
  for (const pass of [1, 2]) {
    // Before the cue a hit does nothing: the shape stays out of sight and no run begins.
    hit("a");
    expect([stateOf("a"), opacityOf("a")]).toEqual(["registered", "0"]);
    play(50, 110);
    expect([stateOf("a"), opacityOf("a")]).toEqual(["armed", "0.5"]);
    hit("a");
    // A running shape has the opacity of its own style again, 0.9, and not 1.
    expect([stateOf("a"), opacityOf("a")]).toEqual(["running", "0.9"]);
    hit("a");
    expect([stateOf("a"), opacityOf("a")]).toEqual(["paused", "0.5"]);
    expect(begun[pass - 1]!.run.state).toBe("rests");
    jump(0);
  }
  // One run for each pass: the hits before the cue and the pausing ones have begun none.
  expect(begun).toHaveLength(2);
});

test("what its cue would have shown is in sight behind the playhead, and waits again before it", async () => {
  await openScore(
    at(100, "armed", "o2p(trig:playhead, init:armed(0.5))") +
      at(100, "hidden", "o2p(trig:playhead, init:hide)") +
      at(100, "fading", "o2p(trig:playhead, init:fadein(1))"),
  );
  const look = () => ["armed", "hidden", "fading"].map(opacityOf);
  play(50);
  expect(look()).toEqual(["0", "0", "0"]);
  jump(200);
  // A jump over the cues shows what they would have shown but starts nothing. An empty opacity
  // means that the inline value is gone.
  expect([look(), stateOf("armed"), runs()]).toEqual([["0.5", "", ""], "armed", []]);
  jump(50);
  expect(look()).toEqual(["0", "0", "0"]);
  play(110);
  // The armed one still waits for a hand, so only the other two run.
  expect([look(), runs()]).toEqual([
    ["0.5", "", ""],
    ["hidden runs", "fading runs"],
  ]);
});

test("a fade-in appears with its cue, which also starts it", async () => {
  await openScore(
    at(100, "late", "o2p(trig:playhead, init:fadein(1))") +
      at(200, "now", "o2p(trig:auto, init:fadein(1))") +
      at(100, "moving", "o2p(init:fadein(1))"),
  );
  expect(runs()).toEqual(["now runs", "moving runs"]);
  // `now` says `trig:auto` and is seen from its start, though its place is not reached yet.
  // `moving` names no trigger: it runs from the beginning too, but appears only when the playhead
  // comes by.
  expect(["late", "now", "moving"].map(opacityOf)).toEqual(["0", "", "0"]);
  play(50, 110);
  expect(runs()).toEqual(["now runs", "moving runs", "late runs"]);
  expect(["late", "now", "moving"].map(opacityOf)).toEqual(["", "", ""]);
  // Before its place again, it moves unseen, as on a page that comes now.
  jump(0);
  // The first entry, the run of `now`, is left out. `moving` starts with the score, so it begins
  // anew as soon as it is taken back.
  expect([runs().slice(1), opacityOf("moving")]).toEqual([
    ["moving ended", "late ended", "moving runs"],
    "0",
  ]);
});

test("a hand here takes the lead, a device that all pages hear does not take it from others", async () => {
  await openScore(at(0, "a", "o2p(trig:osc, oscaddr:/go, init:armed)"));
  ledBy = "others";
  announce("velmora:osc-in", { address: "/go", args: [] });
  // The device has started it without changing who leads.
  expect([stateOf("a"), ledBy]).toEqual(["running", "others"]);
  hit("a");
  hit("a");
  // The first hit pauses and the second lets it go on, so it runs as before, but the lead is here
  // now.
  expect([stateOf("a"), ledBy]).toEqual(["running", "here"]);
});

test("another page starts, pauses and resumes it, and this one joins where it is", async () => {
  await openScore(at(0, "a", "o2p(init:armed)") + at(0, "b", "o2p(trig:playhead)"));
  const pass = vi.fn();
  // `b` joins at 0.5, beyond this threshold, without having crossed it here, so the trigger must
  // stay silent.
  registerSignalTrigger("b.t>0.4", pass, { key: document.body, cue: "text(value:hi)" });
  applyRemoteArmSync("a", "paused");
  applyRemoteArmSync("a", "running", { phase: 0.25 });
  applyRemoteArmSync("a", "running");
  applyRemoteArmSync("a", "paused");
  applyRemoteArmSync("b", "running", { phase: 0.5 });
  // Pausing what has not begun leaves no run, and a second `running` without a place begins no
  // other.
  expect(runs()).toEqual(["a@0.25 rests", "b@0.5 runs"]);
  // A place is given this time, so the paused run ends and a new one begins there instead of the
  // old one going on.
  applyRemoteArmSync("a", "running", { phase: 0.75 });
  expect(runs()).toEqual(["a@0.25 ended", "b@0.5 runs", "a@0.75 runs"]);
  expect(ledBy).toBe("nobody");
  expect(pass).not.toHaveBeenCalled();
});

test("each animation of an element has a name that stays, and ends with its cue", async () => {
  await openScore(at(100, "a", "o2p(trig:playhead) rotate(trig:playhead)"));
  // The cues fire twice, and still there are two names: the second cue adds its kind to the id of
  // the element.
  play(50, 110, 50, 110);
  expect(Object.keys(velmoraAnimRegistry).sort()).toEqual(["a", "a_rotate"]);
  updateCueElement(document.getElementById("a"), "osc(addr:x)");
  expect(Object.keys(velmoraAnimRegistry)).toEqual([]);
  // With the new cue, runs must end along with their entries, or they would go on with nothing
  // left to reach them by.
  expect(begun.filter(({ run }) => run.state !== "ended")).toEqual([]);
});

test("a shape that waits for a pedal has the page hear its devices, and takes a press once", async () => {
  // Access is refused, and the presses below are announced by the test itself.
  const ask = vi.spyOn(navigator, "requestMIDIAccess").mockRejectedValue(new Error("refused"));
  await openScore(at(100, "a", "rotate(trig:midi, midi:cc64, init:armed)"));
  expect(ask).toHaveBeenCalled();
  play(50, 110);
  const press = () =>
    announce("velmora:midi-in", { kind: "cc", num: 64, ch: 1, value: 127, on: true, source: "Pedal" });
  press();
  expect(stateOf("a")).toBe("running");
  // Another page on this machine has heard the same press a moment earlier.
  applyRemoteArmSync("a", "paused");
  press();
  // Taken as a new hit, the same press would have let the paused shape run again.
  expect(stateOf("a")).toBe("paused");
});
