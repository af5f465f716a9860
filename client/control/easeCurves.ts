/** From progress 0..1 to eased progress; some curves overshoot on the way. */
export type Easing = (progress: number) => number;

/** How a movement sets out, by the family of its curve. Some take numbers, as in `inBack(3)`. */
const FAMILIES: Readonly<Record<string, (...numbers: readonly number[]) => Easing>> = {
  "": (power = 1.68) => raised(power),
  Quad: () => raised(2),
  Cubic: () => raised(3),
  Quart: () => raised(4),
  Quint: () => raised(5),
  Sine: () => (t) => 1 - Math.cos((t * Math.PI) / 2),
  Circ: () => (t) => 1 - Math.sqrt(1 - t * t),
  Expo: () => growing,
  Bounce: () => (t) => 1 - falling(1 - t),
  Back:
    (overshoot = 1.7) =>
    (t) =>
      t * t * ((overshoot + 1) * t - overshoot),
  Elastic: swinging,
};

/** Where in the movement the family's curve applies: at its beginning, at its end, or at both. */
const DIRECTIONS: Readonly<Record<string, (setOut: Easing) => Easing>> = {
  in: (setOut) => setOut,
  out: arriving,
  inOut: (setOut) => inTwoHalves(setOut, arriving(setOut)),
  outIn: (setOut) => inTwoHalves(arriving(setOut), setOut),
};

/** The names of all curves. */
export const EASES: readonly string[] = [
  "linear",
  "steps",
  ...Object.keys(DIRECTIONS).flatMap((direction) =>
    Object.keys(FAMILIES).map((family) => direction + family),
  ),
];

/** The curve of a name such as "inOutSine" or "steps", made by its numbers where it takes some; undefined for any other. */
export function easeCurve(name: string, numbers: readonly number[]): Easing | undefined {
  if (name === "linear" || name === "none") return (t) => t;
  if (name === "steps") return inSteps(...numbers);
  const [, direction = "", family = ""] = /^(inOut|outIn|in|out)([A-Z]\w*)?$/.exec(name) ?? [];
  return Object.hasOwn(FAMILIES, family) ? DIRECTIONS[direction]?.(FAMILIES[family]!(...numbers)) : undefined;
}

function raised(power: number): Easing {
  return (t) => t ** power;
}

/** Grows twice as fast with every tenth of the movement. */
function growing(t: number): number {
  return (2 ** (10 * t) - 1) / 1023;
}

/** A ball that falls to 1 and springs up three times, each time to a quarter of the height before. */
function falling(t: number): number {
  const GRAVITY = 7.5625;
  for (const [end, middle, height] of [
    [4, 0, 0],
    [8, 6, 3 / 4],
    [10, 9, 15 / 16],
  ] as const)
    if (t < end / 11) return GRAVITY * (t - middle / 11) ** 2 + height;
  return GRAVITY * (t - 10.5 / 11) ** 2 + 63 / 64;
}

/** A spring: how far it swings, and for how much of the movement. */
function swinging(amplitude = 1, period = 0.3): Easing {
  const height = Math.min(Math.max(amplitude, 1), 10);
  const turn = (2 * Math.PI) / Math.min(Math.max(period, 1e-11), 2);
  return (t) => -height * growing(t) * Math.sin((1 - t) * turn - Math.asin(1 / height));
}

/** An easing that ends as the given one begins: what sets out gently there arrives gently here. */
function arriving(setOut: Easing): Easing {
  return (t) => 1 - setOut(1 - t);
}

function inTwoHalves(first: Easing, second: Easing): Easing {
  return (t) => (t < 0.5 ? first(2 * t) / 2 : (1 + second(2 * t - 1)) / 2);
}

/** Each step is taken at its end, or else at its beginning. */
function inSteps(count = 10, atBeginning = 0): Easing {
  const round = atBeginning ? Math.ceil : Math.floor;
  return (t) => round(Math.min(Math.max(t, 0), 1) * count) / count;
}
