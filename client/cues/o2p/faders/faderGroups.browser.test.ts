/*
 * Browser tests for faders that share the group "mix": presets, target buttons and the life of the
 * group's launcher. Each test opens the same score, three faders and five buttons on one line,
 * then drives it through faderGroups, hit events or cue changes. Positions are read back with
 * captureState, and room messages are counted in `told`.
 */
import { expect, test, vi } from "vitest";
import { testInOwnTime } from "../../../animation/animationForTests.ts";
import { openLineForTests } from "../../../core/openLineForTests.ts";
import { unregisterSingleCue, updateCueElement } from "../../../engine/registerCue.ts";
import { openScore } from "../../../engine/scoreForTests.ts";
import { faderGroups } from "../../../presets/pathFaders.ts";
import "../o2p.ts";

testInOwnTime();
const told = openLineForTests();

const dot = (id: string, cue: string) =>
  `<circle id="${id}" cx="9" cy="9" r="5" data-velmora="o2p(path:line, group:mix, ${cue})"/>`;
const open = () =>
  openScore(`<path id="line" d="M0 0H100"/>${dot("low", "uid:one, trig:touch, start:0.2, end:0.8")}
    ${dot("back", "trig:touch, start:0.8, end:0.2")}${dot("turns", "trig:touch, hmode:limited")}
    ${dot("b1", "uid:lo, target:low, toggle:[0, 0.6]")}${dot("b2", "uid:low, target:low, toggle:'0,0.6'")}
    ${dot("b3", "uid:b3, target:back, targetT:0.5")}${dot("b4", "uid:b4, target:nobody, targetT:0.5")}
    ${dot("b5", "uid:b5, target:one, targetT:0.4")}`);
/**
 * A bare number is a fader that cannot turn, a pair is position and turn. Faders come in the order
 * they joined, so index 0 is "low".
 */
const places = () =>
  Object.values(faderGroups["mix"]!.captureState()).map(({ t, p }) => (p === undefined ? t : [t, p]));
const hit = (uid: string) => document.dispatchEvent(new CustomEvent("velmora-hit", { detail: { uid } }));
const said = () => told.filter(({ type }) => type === "pos_sync").length;

test("presets keep and recall a group, each fader on its own part of the path, and the room is not told", async () => {
  await open();
  expect(places()).toEqual([0.2, 0.8, [0, 0]]);
  const kept = faderGroups["mix"]!.captureState();
  faderGroups["mix"]!.applyPositions({
    low: { t: 2 },
    back: { t: 0.5 },
    turns: { t: 0.4, p: 0.6 },
    gone: { t: 1 },
  });
  // The 2 is cut to 0.8, the end of low's own part, which its label shows as 1.00. "gone" has no
  // fader and is passed over.
  expect(places()).toEqual([0.8, 0.5, [0.4, 0.6]]);
  const values = [...document.querySelectorAll(".velmora-hit-value")].map(({ textContent }) => textContent);
  expect([values, said()]).toEqual([["1.00", "0.50", "0.40"], 0]);
  faderGroups["mix"]!.applyPositions(kept);
  expect(places()).toEqual([0.2, 0.8, [0, 0]]);
});

test("buttons send a fader to one place and the other", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  await open();
  // Buttons lo and low share one toggle state, so the second tap goes back: 0 lies outside 0.2 to
  // 0.8 and becomes 0.2. The last button finds the fader by its uid, "one".
  const seen = ["lo", "low", "lo", "b3", "b4", "b5"].map((uid) => {
    hit(uid);
    return places()[0];
  });
  expect([seen, places()[1]]).toEqual([[0.6, 0.2, 0.6, 0.6, 0.6, 0.4], 0.5]);
  expect(warn).toHaveBeenCalledWith('[o2p] Target button: fader "nobody" not found in group "mix"');
  expect(said()).toBeGreaterThan(0);
});

test("a group keeps its presets when its first line goes, and goes with its last fader", async () => {
  await open();
  const launchers = () => document.querySelectorAll(".o2p-control-bar").length;
  await vi.waitFor(() => expect(launchers()).toBe(1));
  // The launcher goes with the line at once, and its successor comes only after the joining delay.
  unregisterSingleCue(document.getElementById("line")!);
  expect(launchers()).toBe(0);
  await vi.waitFor(() => expect(launchers()).toBe(1));
  for (const id of ["low", "back", "turns"]) updateCueElement(document.getElementById(id), "osc(addr:x)");
  expect(faderGroups).toEqual({});
});
