import { expect, test, vi } from "vitest";
import { pass, seeAt, testInOwnTime } from "../../animation/animationForTests.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { resetAllAnimations } from "../../animation/resets.ts";
import { takeTo } from "../../animation/run.ts";
import { subscribe } from "../../control/paramBus.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import "./trans.ts";

testInOwnTime();

/** The mover's middle is at 20, 20; the others' at 120, 20 and 20, 60. */
const open = (cue: string, more = "") =>
  openScore(`<g transform="scale(2)"><rect width="200" height="50" fill="none"/>
    <circle id="a" data-velmora="${cue}" cx="20" cy="20" r="5" ${more}/>
    <rect id="east" x="110" y="15" width="20" height="10"/>
    <g id="south" transform="translate(10 50) rotate(45)"><circle cx="7.071" cy="7.071" r="3"/></g></g>`);

const place = () => {
  const own = document.getElementById("a")!.getBoundingClientRect();
  const group = document.querySelector<SVGGElement>("#score > g")!.getScreenCTM()!;
  const { x, y } = new DOMPoint(own.x + own.width / 2, own.y + own.height / 2).matrixTransform(
    group.inverse(),
  );
  return `${Math.round(x)} ${Math.round(y)}`;
};

test.each<[cue: string, places: Record<number, string>]>([
  ["trans(to:east, dur:2, ease:linear)", { 0: "20 20", 1: "70 20", 2: "120 20", 9: "120 20" }],
  [
    "trans(to:[east, south], dur:[1, 2], ease:linear, hold:1)",
    { 1: "120 20", 2: "120 20", 3: "65 40", 4: "10 60" },
  ],
  [
    "trans(to:[[30, 40], nobody], ease:linear, mode:loop)",
    { 1: "30 40", 1.5: "25 30", 2: "20 20", 2.5: "25 30" },
  ],
  [
    "trans(to:[east, south], ease:linear, mode:alternate)",
    { 2: "10 60", 3: "120 20", 4: "20 20", 5: "120 20" },
  ],
  ["trans(to:[east, south], dur:Pseq(1, 3, 1), ease:linear)", { 1: "120 20", 2.5: "65 40", 4: "10 60" }],
])("%s", async (cue, places) => {
  await open(cue);
  expect(await seeAt(places, place)).toEqual(places);
});

test("it scatters within its group, anew at each start, and after a reset as on a screen that has just come", async () => {
  const scatterThrice = async () => {
    const places: string[] = [];
    for (let start = 0; start < 3; start++) {
      velmoraAnimRegistry["a"]!.cfg._start();
      await pass(2);
      places.push(place());
      const [x = 0, y = 0] = place().split(" ").map(Number);
      expect(x >= 5 && x <= 195 && y >= 5 && y <= 60, place()).toBe(true);
    }
    return places;
  };
  await open("trans(to:scatter(2), dur:1, trig:manual)");
  const places = await scatterThrice();
  expect(new Set(places).size).toBe(3);
  resetAllAnimations();
  expect(place()).toBe("20 20");
  expect(await scatterThrice()).toEqual(places);
  // Whoever comes late hears which time it is.
  resetAllAnimations();
  velmoraAnimRegistry["a"]!.cfg._start();
  takeTo(velmoraAnimRegistry["a"]!.cfg._anim, { phase: 1, direction: 1, round: 3 });
  expect(place()).toBe(places[2]);
});

test("each firing starts it after its delay, but none once the playhead has gone back", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await open("trans(to:east, tdelay:2, trig:playhead)");
  const firings = () => velmoraAnimRegistry["a"]!.cfg._begunAt;
  play(5, 50);
  vi.advanceTimersByTime(1000);
  jump(0);
  vi.advanceTimersByTime(2000);
  expect(velmoraAnimRegistry["a"]!.cfg._anim).toBeNull();
  play(5, 50);
  vi.advanceTimersByTime(2000);
  expect(firings()).toBeGreaterThan(0);
  vi.useRealTimers();
});

test("another page carries it to where it is there, on the way out or back", async () => {
  await open("trans(to:[east, south], ease:linear, mode:alternate, dur:2)");
  const run = velmoraAnimRegistry["a"]!.cfg._anim!;
  if (run.kind !== "list") throw new Error("no list");
  await pass(0.1);
  run.setPhase(0.75);
  expect(place()).toBe("65 40");
  run.setDirection?.(-1);
  run.setPhase(0.25);
  expect(place()).toBe("70 20");
  await pass(1);
  expect(place()).toBe("20 20");
  expect(run.getPhase()).toBeCloseTo(0);
});

test("signals tell where it is on its way and how fast, between its outermost places", async () => {
  const told: Record<string, unknown> = {};
  const end = subscribe("a.*", (value, path) => {
    told[path] = Math.round(Number(value) * 100) / 100;
  });
  await open("trans(to:[east, south], ease:linear)");
  await pass(0.5);
  end();
  expect(told).toMatchObject({
    "a.t": 0.25,
    "a.legT": 0.5,
    "a.x": 0.55,
    "a.y": 0,
    "a.vel": 100,
    "a.tvel": 0.5,
  });
});
