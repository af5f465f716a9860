/*
 * Runs o2p cues in a browser page and checks where their object has come to. A test opens a score,
 * lets seconds pass, and compares what place() reads from the drawn matrices with strings such as
 * "25 0", or "100 50 90" where the object is turned. The later tests also go through the registry
 * entry of a uid, the signal bus and the messages sent to other pages. They check that a run can
 * be paused, corrected or told new arguments without losing its place.
 */
import { expect, test, vi } from "vitest";
import { pass, seeAt, testInOwnTime } from "../../animation/animationForTests.ts";
import "../../animation/arming/arming.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { placeOf, takeTo } from "../../animation/run.ts";
import { set, subscribe } from "../../control/paramBus.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { makeScope } from "../../core/scope.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import "../rotate/rotate.ts";
import "./o2p.ts";

testInOwnTime();
const told = openLineForTests();

/**
 * The numbers make results easy to work out. The line is 100 long, so a share of 0.25 lies at "25
 * 0". The ring is a closed square of 400, so each quarter of it is one side.
 */
const PATHS = `<path id="line" d="M0 0H100" fill="none"/><path id="ring" d="M0 0H100V100H0Z" fill="none"/>`;

/**
 * The rect's middle is 195 + 5 and 45 + 5, the point 200 50 that place() follows. Whoever changes
 * the rect has to change that point too.
 */
const open = (cue: string, { around = "", paths = PATHS } = {}) =>
  openScore(
    `${paths}<g ${around}><rect id="a" data-velmora="${cue}" x="195" y="45" width="10" height="10"/></g>`,
  );

/** Where the object's middle is, in units of the drawing, and how it is turned. */
function place(): string {
  const svg = document.querySelector<SVGSVGElement>("#score")!;
  const object = document.querySelector<SVGGraphicsElement>("#a > .velmora-o2p-anim, #a")!;
  // Where the cue sits on a group, the rect in it is measured, so that transforms inside the group
  // count as well.
  const own = (object.querySelector<SVGGraphicsElement>("rect") ?? object).getScreenCTM()!;
  // Both matrices lead to the screen. Undoing that of the svg takes the page's layout and scale
  // out again and leaves units of the drawing.
  const matrix = DOMMatrix.fromMatrix(svg.getScreenCTM()!).inverse().multiply(DOMMatrix.fromMatrix(own));
  const { x, y } = new DOMPoint(200, 50).matrixTransform(matrix);
  const angle = Math.round((Math.atan2(matrix.b, matrix.a) * 180) / Math.PI);
  // An angle that rounds to 0 is left out, so an object that is not turned gives two numbers only.
  return [x, y, ...(angle ? [angle] : [])].map((value) => Math.round(value) + 0).join(" ");
}

// The keys are seconds since the opening. With start:0.2 and end:0.8, second 5 is one second into
// the next traversal: 0.2 + 0.6 / 4 = 0.35. Where only start is given, the way wraps round: 0.5 +
// 0.75 gives 0.25 at second 3. In mode alternate, dur covers the way there and back.
test.each<[cue: string, places: Record<number, string>]>([
  ["path:line, dur:4", { 0: "0 0", 1: "25 0", 3: "75 0", 5: "25 0" }],
  ["path:line, dur:4, start:0.2, end:0.8", { 0: "20 0", 2: "50 0", 5: "35 0" }],
  ["path:line, dur:4, start:0.5", { 1: "75 0", 3: "25 0", 5: "75 0" }],
  ["path:line, dur:4, mode:reverse", { 0: "0 0", 1: "75 0", 3: "25 0" }],
  ["path:ring, dur:4, mode:rev, start:0.5", { 1: "100 0", 3: "0 100" }],
  ["path:line, dur:4, mode:alternate, start:0.2, end:0.8", { 1: "50 0", 3: "50 0", 4: "20 0", 5: "50 0" }],
  ["path:ring, dur:8, mode:ALT, start:0.5", { 1: "0 100", 3: "100 0", 5: "100 0", 7: "0 100" }],
  ["path:line, dur:2, loop:2", { 3: "50 0", 3.9: "95 0", 4.1: "0 0", 9: "0 0" }],
  ["path:line, dur:2, loop:1, freeze:1, rotate:aligned", { 1: "50 0", 9: "100 0" }],
  ["path:line, dur:[1, 3], at:0.5", { 0.5: "25 0", 1: "50 0", 2.5: "75 0", 4.5: "25 0" }],
  ["path:ring, dur:4, rotate:1", { 0.5: "50 0", 1.5: "100 50 90", 2.5: "50 100 180", 3.5: "0 50 -90" }],
  ["path:line, dur:4, rotate:locked, rotlock:45", { 0: "0 0 45", 1: "25 0 45" }],
  ["path:line, dur:40, rotate:spin, rotspeed:90, rotdir:-1", { 1: "3 0 -90", 2: "5 0 180" }],
  ["path:line, start:auto, end:0.5, dur:4", { 0: "100 0", 2: "75 0" }],
  ["path:line, tdelay:2, dur:4", { 0: "0 0", 1: "0 0" }],
  ["path:nowhere", { 1: "200 50" }],
])("o2p(%s)", async (cue, places) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await open(`o2p(${cue})`);
  expect(await seeAt(places, place)).toEqual(places);
});

test("it stays on a path that is drawn in another group, and on one that moves", async () => {
  // The path's first point lies at -20 0, which scale and translate bring to -30 20. A quarter
  // turn after one second brings it to 10 -20.
  const paths = `<g transform="translate(10 20) scale(2)"><g data-velmora="rotate(dur:4)">
    <path id="line" d="M-20 0H20"/></g></g>`;
  // With end:0 the object stays on the path's first point, so whatever movement is seen comes from
  // the path. The 30 degrees are those of the object's own group.
  await open("o2p(path:line, end:0, dur:9)", { paths, around: 'transform="translate(300 0) rotate(30)"' });
  const places = { 0: "-30 20 30", 1: "10 -20 30", 2: "50 20 30" };
  expect(await seeAt(places, place)).toEqual(places);
});

test("a group that turns takes along only what is in it", async () => {
  await openScore(`${PATHS}<g id="a" data-velmora="o2p(path:line, dur:4)"><rect x="190" y="40" width="20"
    height="20"/></g><g data-velmora="rotate(dur:9)"><circle id="b" data-velmora="o2p(path:line, dur:4)" cx="9" cy="9"
    r="5"/><path id="still" d="M0 0H9"/></g>`);
  await pass(1);
  expect(place()).toBe("25 0");
  expect(document.querySelector("#still")!.closest(".velmora-o2p-anim")).toBeNull();
});

test("its cue starts it, and it waits at its beginning again when the playhead has returned", async () => {
  await openScore(`${PATHS}<rect id="a" data-velmora="o2p(path:line, dur:4, trig:playhead)" x="195" y="45"
    width="10" height="10"/>`);
  await pass(1);
  expect(place()).toBe("0 0");
  // The rect begins at 195, so a playhead that stays below 100 does not reach its cue.
  play(0, 100);
  await pass(1);
  expect(place()).toBe("0 0");
  // The cue lies where its element was drawn.
  play(200);
  await pass(1);
  expect(place()).toBe("25 0");
  jump(100);
  expect(place()).toBe("0 0");
});

test("another page's word carries it to where it is there, with its list of durations and its own turns", async () => {
  await open("o2p(path:line, uid:x, dur:[1, 3, 2], at:0.5, rotate:spin, rotspeed:10)");
  const run = velmoraAnimRegistry["x"]!.cfg._anim!;
  if (run.kind === "bound") throw new Error("nothing to correct");
  // In the second round the stretches take 2 and 1 seconds.
  run.setPhase(0, { round: 1 });
  await pass(1);
  // Spinning adds an angle to the end of the text, so only the position is compared: one second of
  // a stretch that takes 2 is half of the first half.
  expect(place().slice(0, 4)).toBe("25 0");
});

test("signals tell where it is", async () => {
  // Hides the list of messages of the same name outside this test.
  const told: Record<string, unknown> = {};
  const end = subscribe("x.*", (value, path) => {
    told[path] = Math.round(Number(value) * 100) / 100;
  });
  await open("o2p(path:ring, uid:x, dur:4)");
  await pass(1.5);
  end();
  // After 1.5 of 4 seconds it has gone 150 of 400 units, to 100 50, the middle of the second side.
  // The share 0.375 is rounded to 0.38, and 400 units in 4 seconds make a speed of 100.
  expect(told).toMatchObject({
    "x.t": 0.38,
    "x.x": 1,
    "x.y": 0.5,
    "x.angle": 90,
    "x.vel": 100,
    "x.tvel": 0.25,
  });
});

test("the leap back to the beginning of a line is no way that it has gone", async () => {
  const speeds: unknown[] = [];
  const end = subscribe("x.tvel", (speed) => speeds.push(speed));
  await open("o2p(path:line, uid:x, dur:1, end:0.8)");
  await pass(2.5);
  end();
  // The highest value is compared, so a single leap from 0.8 back to 0 that counted as movement
  // would show.
  expect(Math.max(...speeds.map(Number))).toBeCloseTo(0.8);
});

test("what turns for itself turns on after an endless speed from outside", async () => {
  // The long duration keeps the position all but still, so a change has to come from the angle. If
  // half a second at 1e38 were simply added up, another 90 degrees would vanish in rounding.
  await open("o2p(path:line, dur:99999, rotate:spin, rotspeed:follow(/spin))");
  for (const speed of [1e38, 90]) {
    set("osc:spin", speed);
    await pass(0.5);
  }
  const before = place();
  await pass(1);
  expect(place()).not.toBe(before);
});

test("what follows each traversal fires once until the playhead jumps, what follows the last one then", async () => {
  const { defineCue } = await import("../../engine/defineCue.ts");
  const fired: string[] = [];
  defineCue("cueOsc", {
    fire: (cue) => void fired.push(JSON.stringify(cue).includes("each") ? "each" : "last"),
  });
  await open("o2p(path:line, dur:1, loop:3, next:'osc(addr:each)', nextOn:cycle)");
  await pass(1.1);
  expect(fired).toEqual(["each"]);
  // The first run has to be over here, as its later traversals would add "each" to the list.
  replaceDrawingScope(makeScope());
  await open("o2p(path:line, uid:x, dur:1, loop:3, next:'osc(addr:last)', nextOn:stop)");
  await pass(2.9);
  expect(fired).toEqual(["each"]);
  await pass(0.3);
  expect(fired).toEqual(["each", "last"]);
  // As on a page that comes later.
  const { cfg } = velmoraAnimRegistry["x"]!;
  // Starting at the end of the last round must not fire the follower a second time.
  cfg._start({ phase: 1, round: 3 });
  await pass(0.3);
  takeTo(cfg._anim, { phase: 1, round: 3 });
  expect([place(), placeOf(cfg._anim), fired]).toEqual([
    "0 0",
    expect.objectContaining({ round: 3 }),
    ["each", "last"],
  ]);
});

test("what rests on its way can be put elsewhere, and goes on from there here and on the other pages", async () => {
  await open("o2p(path:line, uid:x, dur:4, drag:1, init:armed)");
  const hit = () =>
    document.querySelector("#a")!.dispatchEvent(new CustomEvent("velmora-hit", { bubbles: true }));
  hit();
  await pass(1);
  // The first hit has set it going, this one pauses it at a quarter of the way.
  hit();
  // The press that has paused it is over by then.
  await new Promise((resolve) => setTimeout(resolve, 150));
  const area = document.querySelector(".velmora-hit")!;
  const { x, y } = document.querySelector("#line")!.getBoundingClientRect();
  const point = (type: string, right: number, down: number) =>
    area.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: x + right, clientY: y + down }));
  // Distances are in screen pixels from the line's beginning. A pixel is two units here, so 40 30
  // becomes 80 60.
  point("pointerdown", 12, 0);
  point("pointermove", 30, 20);
  point("pointermove", 40, 30);
  point("pointerup", 40, 30);
  await pass(0.5);
  expect(place()).toBe("80 60");
  told.length = 0;
  hit();
  await pass(0.4);
  // The nearest place to 80 60 on the line is 0.8, and 0.4 of 4 seconds add 0.1.
  expect(place()).toBe("90 0");
  expect(told).toContainEqual(expect.objectContaining({ type: "arm_sync", state: "running", resumeT: 0.8 }));
});

test("what performers have in hand takes on what its cue says anew, and goes on from where it is", async () => {
  const { fireCue } = await import("../../engine/fireCue.ts");
  await import("../../animation/arming/arming.ts");
  const svg = await open("o2p(path:line, uid:x, dur:4, trig:edge, init:armed)");
  const element = svg.querySelector("#a");
  const said = (dur: number, more = "") =>
    fireCue(`o2p(path:line, uid:x, dur:${dur}${more}, trig:edge, init:armed)`, { element });
  await pass(1);
  expect(place()).toBe("0 0");
  said(4);
  await pass(1);
  // Saying the same again changes nothing, so the run goes on to 50 instead of beginning anew.
  said(4);
  await pass(1);
  expect(place()).toBe("50 0");
  // From 0.5 it goes back for 2 of 8 seconds, which is a quarter of the path.
  said(8, ", mode:reverse");
  await pass(2);
  expect(place()).toBe("25 0");
  element!.dispatchEvent(new CustomEvent("velmora-hit"));
  said(2);
  await pass(1);
  expect([place(), velmoraAnimRegistry["x"]!.cfg._armState]).toEqual(["25 0", "paused"]);
  element!.dispatchEvent(new CustomEvent("velmora-hit"));
  await pass(0.5);
  // The mode said earlier still holds, although the last cue left it out. The run begins anew at 0
  // and goes backwards for a quarter of its 2 seconds, to 75.
  expect(place()).toBe("75 0");
});
