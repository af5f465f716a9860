import { expect, test } from "vitest";
import { isSpent, makeMarkerWatch, type SpeedMarker, speedInForce } from "./speedMap.ts";

const marker = (position: number, multiplier: number, loop: number | null = null): SpeedMarker => ({
  position,
  multiplier,
  rawId: `speed(${multiplier})`,
  uid: null,
  loop,
  applied: 0,
});

const markers = [marker(1000, 2), marker(5000, 3), marker(7000, 0.5)];
const ramps = [{ position: 6000, multiplier: 1, rawId: "speed(1, dur:3)" }];

test.each([
  ["before the first", 500, false, 1],
  ["on one", 5000, false, 3],
  ["where a ramp begins", 6000, false, 3],
  ["behind a ramp that was never played", 6500, false, 1],
  ["at the start of a score that runs to the left", 8000, true, 1],
  ["on the way to the left", 5500, true, 1],
  ["further on to the left", 4000, true, 3],
])("the speed of a place is that of the last change on the way there: %s", (_, x, reversed, speed) => {
  expect(speedInForce({ markers, ramps }, x, reversed)).toBe(speed);
});

/** Plays by steps of 7 units, as frames do, and answers how often each way was gone from end to end. */
function playThrough(score: readonly SpeedMarker[], from: number, to: number): string {
  const watch = makeMarkerWatch();
  const turns: string[] = [];
  let speed = 1;
  for (let x = from; x < to && turns.length < 20; x += 7 * speed) {
    const met = watch.look(score, x, false);
    if (!met || isSpent(met)) continue;
    met.applied += 1;
    if (Math.sign(met.multiplier) !== Math.sign(speed)) turns.push(`${met.position}`);
    speed = met.multiplier;
  }
  return turns.join(" ");
}

test("a mark that turns playback round twice lets a stretch be played three times forwards and twice back", () => {
  expect(playThrough([marker(100, 1), marker(200, -1, 2)], 3, 400)).toBe("200 100 200 100");
});

test("a jump meets nothing; arriving on a marker meets it once", () => {
  const watch = makeMarkerWatch();
  const look = (x: number) => watch.look(markers, x, false)?.position;
  expect([0, 1000, 1000, 1200, 7100, 6900].map(look)).toEqual([
    undefined,
    1000,
    undefined,
    undefined,
    7000,
    7000,
  ]);
  watch.forget();
  expect([100, 90].map(look)).toEqual([undefined, undefined]);
});
