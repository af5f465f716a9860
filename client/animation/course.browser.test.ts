/*
 * Each test opens a score with one rectangle, whose cue sits at x 100, moves the playhead over it
 * and sends hits, clicks, stops or messages. What comes of it is read from the drawing as a string
 * by `look`, so two moments or two pages can be compared without knowing the exact values. A
 * second `open` within a test plays the part of a page that comes late. What the page tells others
 * is read from `told`, and some tests check the arm state in the registry as well.
 */
import { expect, test, vi } from "vitest";
import { openLineForTests } from "../core/openLineForTests.ts";
import { handleSocketMessage } from "../core/room.ts";
import { makeScope } from "../core/scope.ts";
import "../cues/color/color.ts";
import "../cues/fade/fade.ts";
import "../cues/rotate/rotate.ts";
import "../cues/scale/scale.ts";
import "../cues/trans/trans.ts";
import { serverClock } from "../core/serverClock.ts";
import { jump, openScore, play } from "../engine/scoreForTests.ts";
import { handleStopCue } from "../engine/stopCue.ts";
import { rewriteCue } from "../projects/saved/rewriteCue.ts";
import { project, replaceDrawingScope } from "../state/project.ts";
import { pass, testInOwnTime } from "./animationForTests.ts";
import { rest } from "./course.ts";
import { velmoraAnimRegistry } from "./registry.ts";
import { resetAllAnimations } from "./resets.ts";
import "./sync/followPlaces.ts";
import { showPlaces } from "./sync/showPlaces.ts";

testInOwnTime();
const told = openLineForTests();

/** Opens a cue as a page does that has just come. */
const open = (cue: string) => {
  replaceDrawingScope(makeScope());
  return openScore(
    `<rect id="a" data-velmora="${cue}" x="100" y="20" width="40" height="20" fill="#ff0000"/>`,
  );
};
/**
 * Looked up anew at each call, since a test may open the score twice and an element kept from the
 * first would show nothing of the second.
 */
const shape = () => document.querySelector<SVGRectElement>("#a")!;
const hit = () => shape().dispatchEvent(new CustomEvent("velmora-hit"));
const click = () => {
  for (const type of ["pointerdown", "pointerup"])
    shape().dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1 }));
};
const stop = () => handleStopCue("cueStop");
/** All that there is to see. */
const look = () => {
  // One decimal hides the small differences between two moments that should look alike.
  const { a, b, c, d, e, f } = shape().getCTM()!;
  const place = [a, b, c, d, e, f].map((value) => value.toFixed(1));
  // An opacity that is not set stays an empty string, so it differs from a written 1.
  const { opacity, fill } = shape().style;
  return `${place} ${fill} ${opacity && Number(opacity).toFixed(1)}`;
};
const toldHands = () => told.flatMap((message) => (message.type === "arm_sync" ? [message.state] : []));

test.each<[what: string, cue: string, happens: () => void]>([
  ["a stop has called off", "trans(to:[[300, 40]], tdelay:1, trig:playhead)", stop],
  ["a stop has ended as its cue had fired once more", "rotate(dur:4, tdelay:1)", stop],
  ["a hand has paused before it could begin", "scale(dur:4, tdelay:1, init:armed)", () => [hit(), hit()]],
])("what %s does not move", async (_, cue, happens) => {
  // Only timeouts are faked, so a delayed start comes due by `advanceTimersByTime`.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await open(cue);
  vi.advanceTimersByTime(1100);
  await pass(1);
  // The playhead crosses x 100 here. The rotation, which already runs, gets a second start that is
  // due in a second, and the stop must call that off too.
  play(50, 150);
  happens();
  const before = look();
  // Past the delay once more: a start that was still pending would begin now and change the look.
  vi.advanceTimersByTime(1100);
  vi.useRealTimers();
  await pass(1);
  expect(look()).toBe(before);
});

test.each([
  "rotate(dur:4, init:armed)",
  "rotate(dur:4, trig:playhead)",
  "scale(dur:4)",
  "color(hue(0, 240), dur:4, trig:click)",
])("%s stays where a stop has ended it while its composer changes it", async (cue) => {
  await open(cue);
  play(50, 150);
  hit();
  click();
  await pass(1);
  stop();
  const before = look();
  // The new duration has the cue read anew. A run that began afresh or went on would show in the
  // second after it.
  await rewriteCue(shape(), cue.replace("dur:4", "dur:5"));
  await pass(1);
  expect(look()).toBe(before);
});

// `onAll` follows a playhead that has played over the cue, `onLate` one that has jumped behind it.
test.each<[cue: string, onAll: () => void, onLate: () => void]>([
  ["rotate(dur:4, init:armed, trig:playhead)", resetAllAnimations, () => {}],
  ["rotate(dur:4, init:hide, trig:playhead)", resetAllAnimations, () => {}],
  ["rotate(dur:4, init:fadein(1))", () => {}, () => {}],
  ["rotate(dur:4, init:armed)", hit, hit],
  ["trans(to:[[300, 40]], init:armed)", hit, hit],
])("%s is seen on a late page as on all others, behind its cue and before it", async (cue, onAll, onLate) => {
  const see = (arrive: () => void) => {
    arrive();
    // Taken before the jump back to 50, which puts the playhead in front of the cue again.
    const behind = look();
    jump(50);
    return [behind, look()];
  };
  await open(cue);
  const seen = see(() => [play(50, 150), onAll()]);
  await open(cue);
  expect(see(() => [jump(150), onLate()])).toEqual(seen);
});

test.each(["fade(dur:4)", "scale(dur:4, trig:playhead, uid:a)"])(
  "%s stands on a late page where a stop has ended it on all others",
  async (cue) => {
    // Server time and local time are made one, so the `at` of the message below needs no
    // conversion.
    for (const name of ["toLocal", "serverNow"] as const)
      vi.spyOn(serverClock, name).mockImplementation((at = performance.now()) => at);
    await open(cue);
    play(50, 150);
    await pass(1.2);
    stop();
    showPlaces();
    await pass(0.3);
    const seen = look();
    const word = told.find(({ type }) => type === "anim_pos_sync");

    await open(cue);
    jump(150);
    await pass(0.3);
    // The late page gets the word that the first one sent after its stop, stamped with the present
    // moment.
    handleSocketMessage(JSON.stringify({ ...word, project: project.currentProject, at: performance.now() }));
    await pass(0.3);
    expect(look()).toBe(seen);
  },
);

test("what rests because nobody sees it here is paused where it is on the other screens", async () => {
  await open("rotate(dur:4, init:armed)");
  hit();
  await pass(1);
  rest(velmoraAnimRegistry["a"]!.cfg);
  await pass(1);
  hit();
  // One second seen and one at rest are 2 of 4 s, hence 0.5: the hit wakes the animation before it
  // pauses it.
  expect(told.at(-1)).toMatchObject({ type: "arm_sync", state: "paused", resumeT: 0.5 });
  // Half a turn gives -1, 0, 0, -1, and the drawing is shown at half its size.
  expect(look()).toContain("-0.5,0.0,0.0,-0.5");
});

test("clicks arm, start and pause a shape, and the others hear of it as it runs", async () => {
  await open("rotate(dur:4, trig:click, init:armed)");
  click();
  // The first click counts as the cue, which only arms the shape, and nothing is told of that.
  expect([velmoraAnimRegistry["a"]!.cfg._armState, toldHands()]).toEqual(["armed", []]);
  click();
  click();
  expect([velmoraAnimRegistry["a"]!.cfg._armState, toldHands()]).toEqual(["paused", ["running", "paused"]]);
});

test("a colour that a click has begun is put back with all others, and begins with the next click", async () => {
  await open("color(hue(0, 240), dur:4, trig:click)");
  const atRest = look();
  for (const round of [1, 2]) {
    click();
    play(50, 150);
    await pass(1);
    expect(look(), `${round}`).not.toBe(atRest);
    resetAllAnimations();
    const before = look();
    await pass(1);
    // After the reset it must keep still for a second, until the click of the next round.
    expect(look(), `${round}`).toBe(before);
  }
});
