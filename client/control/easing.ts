import { type Easing, easeCurve } from "./easeCurves.ts";

/** The curve of an authored ease: "inOutSine", with or without "ease" before it, or `in(1.05)`. All else is linear. */
export function getEasing(ease: unknown): Easing {
  const { name, numbers } = readEase(ease);
  const easing = easeCurve(name, numbers);
  return easing && leadsFromStartToEnd(easing) ? easing : linear;
}

/** True for a name that has a curve of its own. */
export function isEase(name: string): boolean {
  return easeCurve(curveName(name), []) !== undefined;
}

function readEase(ease: unknown): { name: string; numbers: readonly number[] } {
  if (typeof ease === "string") return { name: curveName(ease), numbers: [] };
  if (typeof ease !== "object" || ease === null || !("name" in ease) || !("args" in ease)) {
    return { name: "linear", numbers: [] };
  }
  const numbers = Array.isArray(ease.args) ? ease.args.filter((arg) => typeof arg === "number") : [];
  return { name: curveName(String(ease.name)), numbers };
}

/** "easeInSine" is "inSine". */
function curveName(name: string): string {
  return name.trim().replace(/^ease([A-Z])/, (_, first: string) => first.toLowerCase());
}

/** Numbers out of place, as in `in(-1)`, would throw the moving thing far off. */
function leadsFromStartToEnd(easing: Easing): boolean {
  return Math.abs(easing(0)) < 0.001 && Math.abs(easing(1) - 1) < 0.001;
}

function linear(progress: number): number {
  return progress;
}
