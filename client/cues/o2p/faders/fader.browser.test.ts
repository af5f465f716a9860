/*
 * Opens one fader at a time in a browser and compares what performers see with what the page
 * sends. A fader is moved by a hand through its own methods, by the room through a pos_sync
 * message, or by a default registered under its uid. Outgoing messages gather in one list, from
 * which small helpers pick positions and OSC values. Sending is thinned out and the last place
 * follows once the fader rests, so a test has to let time pass before it looks for that place.
 */
import { afterEach, expect, test, vi } from "vitest";
import { pass, testInOwnTime } from "../../../animation/animationForTests.ts";
import { resetAllAnimations } from "../../../animation/resets.ts";
import { registerFaderDefault } from "../../../control/faderDefaults.ts";
import { get } from "../../../control/paramBus.ts";
import { registerSignalTrigger } from "../../../control/signalTriggers.ts";
import { openLineForTests } from "../../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../../core/room.ts";
import { updateCueElement } from "../../../engine/registerCue.ts";
import { openScore, play } from "../../../engine/scoreForTests.ts";
import { presets } from "../../../state/presetScope.ts";
import "../o2p.ts";
import { type Fader, faderOf } from "./fader.ts";

testInOwnTime();
const told = openLineForTests();
// The preset scope is shared by the page, so a test that changes it must not leave it to the next
// one.
afterEach(() => {
  presets.presetScope = "user";
});

let count = 0;

/** Opens a fader with a name of its own, since the page remembers where faders were. */
async function open(more = ""): Promise<{ uid: string; fader: () => Fader }> {
  const uid = `fader${++count}`;
  await openScore(`<path id="line" d="M0 50 L200 50 Z"/><circle id="a" cx="9" cy="9" r="5" opacity="0.1"
    data-velmora="o2p(path:line, trig:touch, uid:${uid}${more})"/>`);
  return { uid, fader: () => faderOf(document.getElementById("a")!)! };
}

/**
 * A message as another page would send it, without p: it says nothing of a rotation handle.
 */
const heard = (uid: string, t: number) =>
  handleSocketMessage(JSON.stringify({ type: "pos_sync", kind: "o2p", uid, t }));
const said = () => told.flatMap((message) => (message.type === "pos_sync" ? [message.t] : []));
const sent = () => told.flatMap((message) => (message.type === "osc_value" ? [message.args[0]] : []));
const shown = () => document.querySelector(".velmora-hit-value")?.textContent;

test("a hand moves it on its line, the room hears of it now and then and in any case of its last place", async () => {
  const { uid, fader } = await open(", start:0.2, osc:1, init:hide, hmode:none");
  const path = document.querySelector("#a")!.parentElement!;
  expect(getComputedStyle(document.querySelector("#a")!).opacity).toBe("1");
  // Position 0.2 of 200 units is x 40, so the centre goes from (9, 9) to (40, 50). The way back
  // that Z draws does not count.
  expect([fader().traveller.t, path.getAttribute("transform")]).toEqual([0.2, "translate(31, 41)"]);
  for (const t of [0.3, 0.4, 0.5]) fader().moveTo(t);
  // Three moves in a row let only the first one out. Without a rotation handle there is no p at
  // all.
  expect([said(), get(`${uid}.t`), get(`${uid}.p`)]).toEqual([[0.3], 0.3, undefined]);
  await pass(0.1);
  await vi.waitFor(() => expect(said()).toEqual([0.3, 0.5]));
  // What follows it is told its last place as well, which came too soon after the one before.
  await vi.waitFor(() => expect(get(`${uid}.t`)).toBe(0.5));
  await pass(0.1);
  expect(sent()).toEqual([0.5, 0.5]);
  // Playing the score must leave the fader where the hand put it.
  play(0, 20);
  expect(fader().traveller.t).toBe(0.5);
});

test("the room moves it, also while its page is put away, and nothing is told back", async () => {
  const { uid, fader } = await open(", end:0.6");
  const trigger = vi.fn();
  registerSignalTrigger(`${uid}.t>0.6`, trigger, { key: document.body, cue: "text(value:hi)" });
  heard(uid, 0.3);
  // The label shows the share of its own part, not the position: 0.3 of a part from 0 to 0.6 is
  // 0.50.
  expect([fader().traveller.t, shown()]).toEqual([0.3, "0.50"]);
  expect(fader().element).toMatchObject({ role: "slider", ariaLabel: "a", ariaValueNow: "0.50" });
  const cue = document.getElementById("a")!.getAttribute("data-velmora")!;
  // Another cue takes its place here, so 0.7 arrives while no fader stands. The one made
  // afterwards has to begin from the room's last place, and 0.7 would fire the trigger if that
  // counted as a move.
  updateCueElement(document.getElementById("a"), "osc(addr:x)");
  heard(uid, 0.7);
  updateCueElement(document.getElementById("a"), cue);
  expect([fader().traveller.t, said()]).toEqual([0.7, []]);
  // To be put back is no event.
  expect(trigger).not.toHaveBeenCalled();
});

test("a fader whose cue stands in place of its name is called by its uid", async () => {
  const svg = await openScore(
    `<path id="line" d="M0 50H200"/><circle id="o2p(path:line, trig:touch, uid:volume)" r="5"/>`,
  );
  expect(svg.querySelector("circle")!.ariaLabel).toBe("volume");
});

test("all screens turn it as far as a hand has turned it on one", async () => {
  const { uid, fader } = await open(", hmode:limited");
  fader().turnTo(0.7);
  // A turn sends the whole place, so t goes along though it has not changed.
  expect(told.filter(({ type }) => type === "pos_sync")).toMatchObject([{ uid, t: 0, p: 0.7 }]);
  handleSocketMessage(JSON.stringify({ type: "pos_sync", kind: "o2p", uid, t: 0.3, p: 0.2 }));
  expect([fader().traveller.t, fader().turned]).toEqual([0.3, 0.2]);
  // An older page says nothing of it.
  heard(uid, 0.4);
  expect(fader().turned).toBe(0.2);
});

test("who works on a composition moves it alone", async () => {
  const { uid, fader } = await open();
  presets.presetScope = "composition";
  heard(uid, 0.3);
  expect(fader().traveller.t).toBe(0);
  fader().moveTo(0.4);
  expect(said()).toEqual([]);
});

test("it begins where a cue that follows it says, and a reset brings it back there", async () => {
  const { uid, fader } = await open();
  // Nobody has moved it yet, so the default takes effect at once.
  registerFaderDefault(uid, "t", 0, 1, 0.6);
  expect(fader().traveller.t).toBe(0.6);
  fader().moveTo(0.9);
  // After a move by hand a new default leaves the fader alone and only becomes the place that a
  // reset returns to.
  registerFaderDefault(uid, "t", 0, 1, 0.1);
  expect(fader().traveller.t).toBe(0.9);
  resetAllAnimations();
  expect(fader().traveller.t).toBe(0.1);
});
