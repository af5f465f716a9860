import type { CueValue, PatternValue } from "./ast.ts";
import { isNode } from "./nodes.ts";
import { evalMaybeRandom, type Random } from "./randomValues.ts";

/** Steps through a pattern, one value for each use. */
export interface PatternGenerator {
  /** The steps, with their `hrand` calls drawn for the life of the generator. */
  readonly values: readonly CueValue[];
  readonly name: string;
  /** What `next` gave last; null before the first. */
  readonly lastValue: CueValue;
  /** The step that it came from; for "Pshuf" its place in the shuffled order. */
  readonly lastIndex: number;
  /** The next value, or null once the pattern has run its repeats. Random calls are left to the caller. */
  next(): CueValue;
  /** Starts over; held numbers and the places of patterns inside this one stay. */
  reset(): void;
}

/** A `PatternValue`, or a plain list as `{ values }`. */
export interface PatternSource {
  readonly values?: readonly CueValue[];
  readonly args?: readonly CueValue[];
  /** "Pseq" when absent. */
  readonly name?: string;
  /** Endless when absent or "inf". */
  readonly repeats?: CueValue;
}

/** Null for a pattern without steps. */
export function makePatternGenerator(
  pattern: PatternSource,
  random: Random = Math.random,
): PatternGenerator | null {
  const steps = pattern.values ?? pattern.args ?? [];
  return steps.length > 0 ? new Steps(pattern, steps, random) : null;
}

/** Only what sounds can take a list at once. For all else, `Pseq([0, 90], 2)` has two steps. */
export function withSingleSteps(pattern: PatternValue): PatternValue {
  const [list, ...others] = pattern.values;
  return Array.isArray(list) && others.length === 0 ? { ...pattern, values: list } : pattern;
}

class Steps implements PatternGenerator {
  readonly values: readonly CueValue[];
  readonly name: string;
  lastValue: CueValue = null;
  lastIndex = 0;

  private readonly random: Random;
  /** How many values there are until the end. */
  private readonly total: number;
  private given = 0;
  private lastStep: CueValue | undefined;
  private shuffled: readonly CueValue[] = [];
  private readonly children = new Map<CueValue, PatternGenerator | null>();

  constructor(pattern: PatternSource, steps: readonly CueValue[], random: Random) {
    this.random = random;
    this.name = pattern.name || "Pseq";
    this.values = steps.map((step) => hold(step, random));
    this.total = totalOf(this.name, steps.length, repeatsOf(pattern.repeats));
  }

  next(): CueValue {
    if (this.given >= this.total) return null;
    const step = this.nextStep();
    this.given += 1;
    this.lastStep = step;
    this.lastValue = isNode(step, "pattern") ? this.nextOfChild(step) : step;
    return this.lastValue;
  }

  reset(): void {
    this.given = 0;
    this.lastStep = undefined;
  }

  private nextStep(): CueValue {
    const place = this.given % this.values.length;
    if (this.name === "Pshuf") {
      if (place === 0) this.shuffled = shuffle(this.values, this.random);
      this.lastIndex = place;
      return this.shuffled[place] ?? null;
    }
    this.lastIndex = place;
    if (ANY_ORDER.has(this.name)) this.lastIndex = this.anyIndex();
    if (NO_REPETITION.has(this.name)) {
      // Steps that are all alike would never differ.
      for (let draws = 1; draws < 100 && this.values[this.lastIndex] === this.lastStep; draws += 1)
        this.lastIndex = this.anyIndex();
    }
    return this.values[this.lastIndex] ?? null;
  }

  private anyIndex(): number {
    return Math.floor(this.random() * this.values.length);
  }

  /** A pattern inside this one goes on where it stopped, and starts over once it has ended. */
  private nextOfChild(pattern: PatternValue): CueValue {
    const value = this.children.get(pattern)?.next() ?? null;
    if (value !== null) return value;
    const fresh = makePatternGenerator(pattern, this.random);
    this.children.set(pattern, fresh);
    return fresh?.next() ?? null;
  }
}

const NO_REPETITION: ReadonlySet<string> = new Set(["Pxrand", "Prandx"]);
const ANY_ORDER: ReadonlySet<string> = new Set(["Prand", "Pwhite", ...NO_REPETITION]);

/** Patterns in order end with a whole pass; a drawn one counts single values. */
function totalOf(name: string, steps: number, repeats: number): number {
  // A count such as 1.1 times 10 steps must not come out a hair above 11.
  return ANY_ORDER.has(name) ? Math.ceil(repeats * steps - 1e-9) : Math.ceil(repeats) * steps;
}

function repeatsOf(written: CueValue | undefined): number {
  if (written === undefined || written === null || written === "inf" || written === Infinity) return Infinity;
  const repeats = Number(written);
  return Number.isFinite(repeats) ? repeats : 1;
}

/** Draws `hrand` calls, also inside chords; those of a pattern inside are left to its own generator. */
function hold(step: CueValue, random: Random): CueValue {
  if (Array.isArray(step)) return step.map((note: CueValue) => hold(note, random));
  if (!isNode(step, "funcCall") || step.name !== "hrand") return step;
  const held = evalMaybeRandom(step, random);
  return typeof held === "number" && Number.isFinite(held) ? held : step;
}

/** The steps of `Pseq(1,2)`, or of a plain list; null for anything else. */
export function stepsIn(written: CueValue | undefined): PatternGenerator | null {
  if (Array.isArray(written)) return makePatternGenerator({ values: written });
  return isNode(written, "pattern") ? makePatternGenerator(written) : null;
}

/** Puts the items into a random order. All orders are equally likely. */
export function shuffle<Item>(items: readonly Item[], random: Random = Math.random): Item[] {
  const order = [...items];
  for (let last = order.length - 1; last > 0; last -= 1) {
    const other = Math.floor(random() * (last + 1));
    [order[last], order[other]] = [order[other]!, order[last]!];
  }
  return order;
}
