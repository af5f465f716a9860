/*
 * Drives signal-triggered cues from markup to firing: a scan registers them, and setting a signal
 * fires them without any playhead.
 */
import { expect, test } from "vitest";
import { set } from "../control/paramBus.ts";
import { happening } from "../core/happening.ts";
import { byHand } from "../transport/jumps/eventIdentity.ts";
import { defineCue } from "./defineCue.ts";
import { assignCues } from "./scanCues.ts";
import "./signalTriggerCues.ts";

test("a cue on a signal's value fires when the value is reached, not when the playhead comes", async () => {
  document.body.innerHTML = `<svg><rect data-velmora="ext(fn:bell, trig:knob.t>0.5, if:door.t)"/></svg>`;
  const fired: unknown[] = [];
  defineCue("cueExt", { fire: (_cue, { element }) => fired.push(element) });
  const drawing = document.querySelector("svg")!;
  // The signal rule takes the cue, so the playhead's list stays empty.
  expect(await assignCues(drawing)).toEqual([]);
  // Scanning again must not register a second trigger, or the bell would ring twice below.
  expect(await assignCues(drawing)).toEqual([]);
  set("knob.t", 0.6);
  // The knob crossed 0.5 while the door was still unset, so `if` held the cue back.
  expect(fired).toEqual([]);
  set("door.t", 1);
  // Only a fresh rise past 0.5 fires.
  set("knob.t", 0.4);
  set("knob.t", 0.6);
  expect(fired).toEqual([drawing.firstElementChild]);
});

test("where a hand has moved the signal, that hand has not fired the cue: every page does so", async () => {
  document.body.innerHTML = `<svg><rect data-velmora="ext(fn:bell, trig:lever.t>0.5)"/></svg>`;
  const firedBy: unknown[] = [];
  defineCue("cueExt", { fire: () => firedBy.push(happening().by) });
  await assignCues(document.querySelector("svg")!);
  byHand(() => set("lever.t", 0.6));
  expect(firedBy).toEqual([null]);
});
