import type { CueCondition } from "../parser/ast.ts";
import { readNumber } from "./paramBus.ts";

/** Two values closer than this are equal: faders seldom land on a written number. */
const TOLERANCE = 0.0001;

/** Whether the signal of a condition meets it now; a signal that has never spoken does not. */
export function evaluateCondition(condition: CueCondition): boolean {
  const value = readNumber(condition.signal);
  return value !== undefined && meets(value, condition);
}

export function meets(value: number, { op, threshold }: CueCondition): boolean {
  switch (op) {
    case ">":
      return value > threshold;
    case "<":
      return value < threshold;
    case ">=":
      return value >= threshold;
    case "<=":
      return value <= threshold;
    case "==":
      return Math.abs(value - threshold) < TOLERANCE;
    case "!=":
      return Math.abs(value - threshold) >= TOLERANCE;
    default:
      return value > 0;
  }
}
