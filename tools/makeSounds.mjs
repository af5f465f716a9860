// `node tools/makeSounds.mjs`: makes the sounds of the demos anew, all of them from sums and noise.
import { mkdir, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { wavFile } from "./wavFile.mjs";

const RATE = 24_000;
/** Half of full scale, so that several sound together without the limiters at work. */
const PEAK = 0.5;
const SCORES = fileURLToPath(new URL("../scores/", import.meta.url));

/** The noise is the same each time, so that a file only changes with its recipe. */
let seed = 1;
function noise() {
  seed = (seed * 48_271) % 2_147_483_647;
  return (seed / 2_147_483_647) * 2 - 1;
}

const sine = (hertz, time) => Math.sin(2 * Math.PI * hertz * time);
const decay = (time, seconds) => Math.exp((-6.9 * time) / seconds);

/** A small bronze bell on A: its partials stand as bell founders tune them, and each pair beats a little. */
function bell(time) {
  const partials = [
    [0.5, 0.35, 3.4],
    [1, 1, 3],
    [1.2, 0.45, 2.2],
    [1.5, 0.3, 1.8],
    [2, 0.6, 1.6],
    [2.67, 0.25, 0.9],
    [4.1, 0.18, 0.5],
  ];
  const ring = partials.map(
    ([ratio, level, seconds]) =>
      level * decay(time, seconds) * (sine(440 * ratio, time) + sine(440 * ratio + 0.7, time)),
  );
  return Math.min(1, time / 0.002) * sum(ring);
}

/** A plucked string on A: noise that goes round in a loop as long as the tone's period, softer each time. */
function makePluck() {
  const string = Array.from({ length: Math.round(RATE / 220) }, noise);
  let place = 0;
  return () => {
    const next = (place + 1) % string.length;
    const sample = string[place];
    string[place] = 0.498 * (sample + string[next]);
    place = next;
    return sample;
  };
}

/** A drop that falls into a cave's pool; a larger one sounds lower. */
function drop(time, size = 1) {
  const hertz = (620 + 900 * Math.min(1, time / 0.09) ** 2) / size;
  return sine(hertz, time) * decay(time, 0.28) * Math.min(1, time / 0.004);
}

/** A wave that comes up the beach and runs back. */
function makeWave(seconds) {
  let [low, lower] = [0, 0];
  return (time) => {
    const height = Math.sin((Math.PI * time) / seconds) ** 3;
    const brightness = 0.03 + 0.22 * height;
    low += brightness * (noise() - low);
    lower += 0.02 * (low - lower);
    return (low - lower) * height;
  };
}

/** Open fifths that swell. Every tone fits the length a whole number of times, so that it loops without a seam. */
function makeSwell(seconds) {
  const whole = (hertz) => Math.round(hertz * seconds) / seconds;
  const tones = [55, 110, 110.5, 165, 165.5, 220, 330.25].map(whole);
  return (time) =>
    sum(
      tones.map((hertz, index) => {
        const breath = 0.65 + 0.35 * sine((1 + (index % 3)) / seconds, time + index);
        return (breath * sine(hertz, time)) / (1 + index * 0.7);
      }),
    );
}

const sum = (values) => values.reduce((total, value) => total + value, 0);

async function make(name, seconds, sampleAt, ...demos) {
  const samples = Array.from({ length: Math.round(seconds * RATE) }, (_, index) => sampleAt(index / RATE));
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  const file = wavFile(
    samples.map((sample) => (sample / loudest) * PEAK),
    RATE,
  );
  for (const demo of demos) {
    const path = `${SCORES}${demo}/audio/${name}.wav`;
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, file);
  }
  console.log(`${name}.wav ${Math.round(file.length / 1024)} kB`);
}

await make("bell", 3, bell, "demo-low-water", "demo-sounds");
await make("pluck", 1.6, makePluck(), "demo-low-water", "demo-sounds");
await make("drop", 0.4, drop, "demo-low-water");
await make("wave", 5, makeWave(5), "demo-low-water", "demo-sounds");
await make("swell", 6, makeSwell(6), "demo-low-water", "demo-sounds");
for (const [name, size] of Object.entries({ small: 0.75, middle: 1, large: 1.5, huge: 2.25 }))
  await make(`drops/${name}`, 0.4 * size, (time) => drop(time, size), "demo-sounds");
