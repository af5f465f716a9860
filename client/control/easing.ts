import { eases, steps } from "animejs";

/** From progress 0..1 to eased progress; some curves overshoot on the way. */
export type Easing = (progress: number) => number;

/** These are made by their numbers, as in `in(1.05)`, and have usual ones for when none are given. */
const MADE_BY_NUMBERS = /^(in|out|inOut|outIn|steps)$|(Back|Elastic)$/;

const curves = new Map<string, unknown>(Object.entries({ ...eases, steps }));

/**
 * The curve of an authored ease: a name of the tweening engine, with or without "ease" before it, or a call.
 * Whatever names no curve is linear. Tweens take the answer as their easing.
 */
export function getEasing(ease: unknown): Easing {
  const { name, numbers } = readEase(ease);
  const curve = curves.get(name);
  if (typeof curve !== "function") return linear;
  const easing: Easing = MADE_BY_NUMBERS.test(name) ? curve(...numbers) : (curve as Easing);
  return leadsFromStartToEnd(easing) ? easing : linear;
}

export { getEasing as animeEase };

function readEase(ease: unknown): { name: string; numbers: readonly number[] } {
  if (typeof ease === "string") return { name: engineName(ease), numbers: [] };
  if (typeof ease !== "object" || ease === null || !("name" in ease) || !("args" in ease)) {
    return { name: "linear", numbers: [] };
  }
  const numbers = Array.isArray(ease.args) ? ease.args.filter((arg) => typeof arg === "number") : [];
  return { name: engineName(String(ease.name)), numbers };
}

/** "easeInSine" is the engine's "inSine". */
function engineName(name: string): string {
  return name.trim().replace(/^ease([A-Z])/, (_, first: string) => first.toLowerCase());
}

/** Numbers out of place, as in `in(-1)`, would throw the moving thing off its way. */
function leadsFromStartToEnd(easing: Easing): boolean {
  return Math.abs(easing(0)) < 0.001 && Math.abs(easing(1) - 1) < 0.001;
}

function linear(progress: number): number {
  return progress;
}
