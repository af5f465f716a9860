import type { Box } from "./plate.ts";

/** Share of half the height that the highest peak reaches. */
const REACH = 0.8;
const CYCLES = 3;
const MOST_POINTS = 800;
/** What is softer than this is shown as soft. */
const LOWEST_PEAK = 0.008;

/** The `points` of a still picture of a wave, for a synth that is silent. A sine stands for every wave without a shape. */
export function staticWavePoints(wave: string, box: Box): string {
  const count = Math.min(Math.round(box.width), MOST_POINTS);
  const shape = SHAPES.get(wave.toLowerCase()) ?? sine;
  return line(box, count, box.width / count, (index) => shape((index / count) * CYCLES));
}

/** The `points` of what an analyser has heard last, as high as its highest peak allows. */
export function tracePoints(samples: Float32Array, box: Box): string {
  const count = Math.min(samples.length, Math.round(box.width));
  const stride = Math.max(1, Math.floor(samples.length / count));
  let peak = LOWEST_PEAK;
  for (let index = 0; index < samples.length; index += stride)
    peak = Math.max(peak, Math.abs(samples[index]!));
  return line(box, count, box.width / count, (index) => samples[index * stride]! / peak);
}

function line({ x, y, height }: Box, count: number, step: number, at: (index: number) => number): string {
  const middle = y + height / 2;
  const reach = (REACH * height) / 2;
  const points = Array.from(
    { length: count },
    (_, index) => `${(x + index * step).toFixed(1)},${(middle - at(index) * reach).toFixed(1)}`,
  );
  return points.join(" ");
}

/** From -1 to 1, at a place that counts cycles. */
type Shape = (place: number) => number;

const sine: Shape = (place) => Math.sin(2 * Math.PI * place);
const saw: Shape = (place) => 2 * (place % 1) - 1;
const noise: Shape = () => 2 * Math.random() - 1;
const SHAPES = new Map<string, Shape>([
  ["square", (place) => (place % 1 < 0.5 ? 1 : -1)],
  ["saw", saw],
  ["sawtooth", saw],
  ["triangle", (place) => 2 * Math.abs(saw(place)) - 1],
  ["noise", noise],
  ["white", noise],
]);
