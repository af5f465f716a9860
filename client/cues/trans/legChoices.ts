import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { makePatternGenerator } from "../../parser/patternGenerator.ts";

/** What a parameter says for the leg to a waypoint. Home is -1, and takes what the first of a list says. */
export type LegChoice<Value> = (waypoint: number) => Value;

export interface ChoiceRules<Value> {
  /** Undefined for what cannot be read. */
  readonly read: (written: CueValue) => Value | undefined;
  readonly usual: Value;
  /** What a pattern gives once it can give nothing more: its last value, or the usual one. */
  readonly keepsLast?: true;
}

/** One value for all legs, a list by waypoint, or a pattern that is drawn from for each leg. */
export function chooseByLeg<Value>(
  written: CueValue | undefined,
  { read, usual, keepsLast }: ChoiceRules<Value>,
): LegChoice<Value> {
  if (isNode(written, "pattern")) {
    const steps = makePatternGenerator(written);
    let last = usual;
    return () => {
      const step = steps?.next() ?? null;
      last = (step === null ? undefined : read(step)) ?? (keepsLast ? last : usual);
      return last;
    };
  }
  const values = (Array.isArray(written) ? written : [written]).map((value: CueValue | undefined) =>
    value === undefined ? usual : (read(value) ?? usual),
  );
  return (waypoint) => values[Math.max(0, waypoint) % values.length] ?? usual;
}
