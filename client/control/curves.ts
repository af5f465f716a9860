import { within01 } from "../../common/within01.ts";
/** Brings 0..1 to 0..1 along a named curve; a name without one is a straight line. */
export function applyCurve(t: number, curve = "lin"): number {
  const x = within01(t);
  switch (curve) {
    case "exp2":
      return x ** 2;
    case "exp3":
      return x ** 3;
    case "exp4":
      return x ** 4;
    case "log":
      return Math.log10(1 + 9 * x);
    case "sqrt":
      return Math.sqrt(x);
    default:
      return x;
  }
}

/** Maps a value from one range to another. Outside the first, its nearer end counts; the second may run downwards. */
export function mapRange(
  value: number,
  inMin: number,
  inMax: number,
  outMin: number,
  outMax: number,
  curve = "lin",
): number {
  if (inMax === inMin) return outMin;
  return outMin + applyCurve((value - inMin) / (inMax - inMin), curve) * (outMax - outMin);
}
