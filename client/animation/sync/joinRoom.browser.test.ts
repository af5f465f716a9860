/*
 * Plays the late page against words from the room: messages go straight into
 * `handleSocketMessage`, and the handlers that `followPlaces.ts` and `joinRoom.ts` register on
 * import take them up. A snapshot acts at once on animations that are already registered, while a
 * leader's word is kept and acted on in a later frame, so a test has to let time pass before it
 * looks.
 */
import { expect, test, vi } from "vitest";
import { handleOSCIn } from "../../control/controlRouter.ts";
import { registerSignalTrigger } from "../../control/signalTriggers.ts";
import { handleSocketMessage } from "../../core/room.ts";
import "../../cues/color/color.ts";
import "../../cues/fade/fade.ts";
import "../../cues/rotate/rotate.ts";
import "../../cues/scale/scale.ts";
import "../../cues/trans/trans.ts";
import { serverClock } from "../../core/serverClock.ts";
import { jump, openScore } from "../../engine/scoreForTests.ts";
import { handleStopCue } from "../../engine/stopCue.ts";
import { transport } from "../../state/transport.ts";
import { pass, testInOwnTime } from "../animationForTests.ts";
import { applyRemoteArmSync } from "../arming/arming.ts";
import { velmoraAnimRegistry } from "../registry.ts";
import { resetAllAnimations } from "../resets.ts";
import { placeOf, takeTo } from "../run.ts";
import "./followPlaces.ts";
import "./joinRoom.ts";

testInOwnTime();

test.each([
  "rotate([0, 90, 200], mode:once, dur:0.5)",
  "rotate([0, 90, 200], mode:once, dur:0.5, interp:step)",
  "scale([1, 2, 1.5], loop:1, dur:0.5, uid:a)",
  "scale([1, 2, 1.5], loop:2, mode:alternate, dur:0.5, uid:a)",
  "trans(to:[[30, 40], [90, 10]], dur:0.5)",
  "color([red, yellow, blue], loop:1, dur:0.5)",
  "rotate(dir:0.25, dur:1, loop:1)",
  "rotate(dir:-1.25, dur:1, loop:3)",
  "scale(dur:1, loop:2, mode:loop, uid:a)",
  "scale(dur:1, loop:2, uid:a)",
  "color(hue(120, 240), dur:1, loop:2)",
])("%s has also ended for who comes late, and stands where it stands for the others", async (cue) => {
  await openScore(`<rect id="a" data-velmora="${cue}" x="100" y="20" width="40" height="20"/>`);
  const { cfg } = velmoraAnimRegistry["a"]!;
  // Rounds decimal numbers in the markup, so that 89.9996 and 90.0004 both read 90 and tiny
  // differences in arithmetic do not count.
  const look = () =>
    document
      .getElementById("score")!
      .innerHTML.replace(/-?\d+\.\d+/g, (written) => String(Math.round(Number(written))));
  await pass(9);
  const [end, place] = [look(), placeOf(cfg._anim)!];
  cfg._reset();

  // Begins with the phase alone; direction, round and step follow in the loop below, as a later
  // word would tell them.
  cfg._start({ phase: place.phase });
  for (const seconds of [0.1, 3]) {
    // The leading page says it again and again.
    const run = cfg._anim;
    if (!run || run.kind === "bound") throw new Error("no place");
    if (place.direction !== undefined) run.setDirection(place.direction);
    run.setPhase(place.phase, place);
    await pass(seconds);
    expect(look()).toBe(end);
  }
});

test.each([
  "rotate(90, dur:8, mode:once)",
  "scale(2, dur:8, uid:a)",
  "color(lime, dur:8)",
  "scale([2, 3], dur:8, uid:a)",
])("%s is on its first way also for who comes late", async (cue) => {
  await openScore(`<rect id="a" data-velmora="${cue}" x="100" y="20" width="40" height="20" fill="black"/>`);
  const { cfg } = velmoraAnimRegistry["a"]!;
  const look = () => document.getElementById("score")!.innerHTML;
  await pass(3);
  const [seen, place] = [look(), placeOf(cfg._anim)!];
  cfg._reset();

  // Takes the whole place, direction and counts included, since a phase alone does not tell the
  // way out from the way home.
  cfg._start(place);
  expect(look()).toBe(seen);
  await pass(1);
  // The run is a second further by now and has to return to the very picture of the third second;
  // nothing is rounded here.
  takeTo(cfg._anim, place);
  expect(look()).toBe(seen);
});

test("what a performer has paused stands where it was paused, however long this page takes to load", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await openScore(
    `<rect id="a" data-velmora="rotate(dur:4, init:armed)" x="100" width="40" height="20"/>
    <rect id="b" data-velmora="scale(dur:4, init:armed, uid:b)" x="100" width="40" height="20"/>`,
  );
  const animStateMap = {
    a: { state: "paused", lastKnownT: 0.25 },
    b: { state: "paused", lastKnownT: 0.25, dir: -1, round: 2 },
  };
  handleSocketMessage(JSON.stringify({ type: "anim_state_snapshot", animStateMap }));
  await pass(0.7);
  vi.advanceTimersByTime(100);
  vi.useRealTimers();
  await pass(1);
  const { cfg } = velmoraAnimRegistry["a"]!;
  expect([cfg._armState, placeOf(cfg._anim)?.phase]).toEqual(["paused", 0.25]);
  // `toEqual` passes over properties that are undefined, so a `step` without a value does not
  // count.
  expect(placeOf(velmoraAnimRegistry["b"]!.cfg._anim)).toEqual({ phase: 0.25, direction: -1, round: 2 });
  // A quarter of a round is 0.25 × 360 = 90 degrees.
  expect(document.querySelector<SVGGElement>(".velmora-anim-rotate")!.style.transform).toBe("rotate(90deg)");
});

test("what others have begun again after a stop begins here as well, once a cut line is back", async () => {
  await openScore('<rect id="a" data-velmora="rotate(dur:4, trig:click)" x="100" width="40" height="20"/>');
  const { cfg } = velmoraAnimRegistry["a"]!;
  applyRemoteArmSync("a", "running");
  await pass(1);
  // Without the stop the shape would count as running already, and `takeUp` would leave its place
  // alone.
  handleStopCue("cueStop");
  const animStateMap = { a: { state: "running", resumeT: 0.5 } };
  handleSocketMessage(JSON.stringify({ type: "anim_state_snapshot", animStateMap }));
  await pass(1);
  // One second of a 4 s round adds 0.25 to the 0.5 of the snapshot.
  expect(placeOf(cfg._anim)?.phase).toBeCloseTo(0.75);
});

test("what waits for a hand because of a condition that was met does so on a late page as well, until the playhead returns", async () => {
  // Reads `at` as this page's own clock, so that the test can give it by `performance.now()`.
  vi.spyOn(serverClock, "toLocal").mockImplementation((at) => at);
  await openScore(
    '<rect id="a" data-velmora="rotate(trig:playhead, init:armed, if:k.t&gt;2)" x="100" width="40" height="20"/>',
  );
  jump(200);
  const { cfg } = velmoraAnimRegistry["a"]!;
  const hear = (elapsedTime: number) =>
    handleSocketMessage(
      JSON.stringify({
        type: "anim_pos_sync",
        positions: { a: { armed: true } },
        at: performance.now(),
        elapsedTime,
      }),
    );
  // Five seconds of score time are far beyond the 300 ms of `SAME_PLACE_MS`: the leader stands
  // elsewhere, and its `armed` is not taken over.
  hear(transport.elapsedTime + 5000);
  await pass(0.1);
  expect(cfg._armState).toBe("registered");
  hear(transport.elapsedTime);
  await pass(0.1);
  expect(cfg._armState).toBe("armed");
  jump(0);
  expect(cfg._armState).toBe("registered");
});

test("a word that the leader said before somebody switched the OSC, or set the speed from outside, undoes neither", async () => {
  vi.spyOn(serverClock, "toLocal").mockImplementation((at) => at);
  await openScore('<rect id="a" data-velmora="rotate(dur:4, oscToggle:1)" x="100" width="40" height="20"/>');
  // Puts the beginning of the run well before the first word. Otherwise `follow` would pass over
  // that word because of `SAME_MOMENT_MS`, and the test would show nothing about switches.
  await pass(1);
  const { cfg } = velmoraAnimRegistry["a"]!;
  const hear = async (at: number) => {
    const positions = { a: { phase: 0.25, speed: 1, oscEnabled: false } };
    handleSocketMessage(JSON.stringify({ type: "anim_pos_sync", positions, at }));
    await pass(0.1);
  };
  handleSocketMessage('{"type":"osc_toggle_sync","uid":"a","oscEnabled":true}');
  // A round in 4 s is 90 degrees a second, so 180 doubles the speed.
  handleOSCIn("/velmora/a/rotspeed", [180]);
  // What is tuned here holds against words said up to `HEARD_MS`, 500 ms, after it; the word a
  // second later wins.
  await hear(performance.now() - 20);
  expect([cfg._oscEnabled, cfg.speedMultiplier]).toEqual([true, 2]);
  await pass(1);
  await hear(performance.now());
  expect([cfg._oscEnabled, cfg.speedMultiplier]).toEqual([false, 1]);
});

test("a word that the leader said before it heard of a reset begins nothing anew", async () => {
  vi.spyOn(serverClock, "toLocal").mockImplementation((at) => at);
  await openScore('<rect id="a" data-velmora="rotate(dur:4, trig:click)" x="100" width="40" height="20"/>');
  const { cfg } = velmoraAnimRegistry["a"]!;
  const hear = async (at: number) => {
    const positions = { a: { phase: 0.25, t: 0.25 } };
    // Needed for the second word: without a score time `isWhereItWas` answers no, and nothing
    // would begin then either.
    const { elapsedTime } = transport;
    handleSocketMessage(JSON.stringify({ type: "anim_pos_sync", positions, at, elapsedTime }));
    await pass(0.1);
  };
  resetAllAnimations("everybody");
  // 20 ms after the reset is still within `HEARD_MS`, so `hear` drops the word before a frame can
  // use it.
  await hear(performance.now() + 20);
  expect(cfg._anim).toBeNull();
  await pass(1);
  await hear(performance.now());
  expect(cfg._anim).not.toBeNull();
});

test.each([
  ["rotate(dur:4, uid:a)", "norm"],
  ["fade(mode:pulse, dur:4, trig:auto, uid:a)", "opacity"],
])("%s passes no threshold by being carried to where the others have it", async (cue, channel) => {
  vi.spyOn(serverClock, "toLocal").mockImplementation((at) => at);
  await openScore(`<rect id="a" data-velmora="${cue}" x="100" width="40" height="20"/>`);
  const passed = vi.fn();
  // Brings the rotation to 0.5 / 4 = 0.125, so that the way to 0.55 leads over the threshold of
  // 0.5.
  await pass(0.5);
  registerSignalTrigger(`a.${channel}>0.5`, passed, { key: document.body, cue });
  const positions = { a: { phase: 0.55 } };
  handleSocketMessage(JSON.stringify({ type: "anim_pos_sync", positions, at: performance.now() }));
  await pass(0.5);
  // Shows that the run was really carried: by itself the rotation would stand at 1 / 4 = 0.25.
  expect(placeOf(velmoraAnimRegistry["a"]!.cfg._anim)?.phase).toBeGreaterThan(0.55);
  expect(passed).not.toHaveBeenCalled();
  // Eight seconds are two rounds of the rotation, in which it passes 0.5 by its own motion.
  await pass(8);
  expect(passed).toHaveBeenCalled();
});

test("what the playhead has taken back from performers waits on a page that was told otherwise as well", async () => {
  vi.spyOn(serverClock, "toLocal").mockImplementation((at) => at);
  await openScore(
    '<rect id="a" data-velmora="rotate(dur:4, trig:playhead, init:armed)" x="100" width="40" height="20"/>',
  );
  const { cfg } = velmoraAnimRegistry["a"]!;
  applyRemoteArmSync("a", "running", { phase: 0.5 });
  // Longer than `HEARD_MS`; sooner, `isOver` would be put down to a leader that has not heard of
  // the start.
  await pass(1);
  // With `armed` told, even as false, `follow` resets the cue to "registered" and does not meet it
  // again. Without it the run would merely be ended, as in the next test, which leaves the shape
  // "armed".
  const positions = { a: { armed: false, isOver: true } };
  const { elapsedTime } = transport;
  handleSocketMessage(
    JSON.stringify({ type: "anim_pos_sync", positions, at: performance.now(), elapsedTime }),
  );
  await pass(0.1);
  expect([cfg._armState, cfg._anim]).toEqual(["registered", null]);
});

test("a word that the leader said before it heard of a hand ends nothing that this hand has begun after a stop", async () => {
  vi.spyOn(serverClock, "toLocal").mockImplementation((at) => at);
  await openScore('<rect id="a" data-velmora="rotate(dur:4, init:armed)" x="100" width="40" height="20"/>');
  const { cfg } = velmoraAnimRegistry["a"]!;
  const hear = async () => {
    const positions = { a: { phase: 0.25, isOver: true } };
    handleSocketMessage(JSON.stringify({ type: "anim_pos_sync", positions, at: performance.now() }));
    await pass(0.1);
  };
  applyRemoteArmSync("a", "running");
  await pass(1);
  handleStopCue("cueStop");
  applyRemoteArmSync("a", "running", { phase: 0 });
  // Comes right after the new start, so the leader's `isOver` still means the run before the stop.
  await hear();
  expect(cfg._armState).toBe("running");
  await pass(1);
  // A fresh word is needed, as the first was done with once it had been passed over. By now the
  // start is over a second old, and `isOver` counts.
  await hear();
  expect(cfg._armState).toBe("armed");
});
