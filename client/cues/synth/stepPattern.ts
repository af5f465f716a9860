import { isRecord } from "../../../common/isRecord.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { makePatternGenerator, type PatternGenerator, stepsIn } from "../../parser/patternGenerator.ts";
import { RANGES as EFFECTS, writtenIn } from "../../sound/graph/voiceEffects.ts";
import { hertzIn, isRest } from "./hertz.ts";
import { drawNumber, isOn } from "./ranges.ts";

/** What a voice does next. What is left out stays as it is. */
export interface Step {
  /** Seconds. */
  readonly length: number;
  /** Hz; a list for a chord. */
  readonly pitch: "rest" | number | readonly number[] | undefined;
  readonly level: number | undefined;
  readonly cutoff: number | undefined;
  readonly resonance: number | undefined;
  /** Which entries of the patterns these are, for who shows them. */
  readonly pitchIndex: number | undefined;
  readonly lengthIndex: number | undefined;
}

const USUAL_LENGTH = 1;
const SHORTEST = 0.02;
/** Configurations in a row that hold no step. With more of them, there is none to come. */
const MOST_EMPTY = 1000;

/** What a pattern can hold for each step, within a nested `synth(…)`. */
const STEPPED = ["freq", "dur", "amp", "cutoff", "q"] as const;

/** A parameter from which a step draws its value. */
interface Draw {
  readonly written: CueValue | undefined;
  readonly pattern: PatternGenerator | null;
}

/** Gives the values of one configuration after the other; null at its end. */
type Configurations = () => CueValue;

/**
 * `freq:Pseq(~A4, ~C5), dur:0.25`, or whole `synth(…)` configurations in a `pattern:`, as steps. Patterns of pitches,
 * lengths and configurations start over at their end; others keep their last value.
 */
export class StepPattern {
  private params: ParamsOf<"cueSynth"> = {};
  private readonly draws = new Map<string, Draw>();
  /** Configurations within configurations, the innermost last; null before the first. */
  private nested: Configurations[] | null = null;

  constructor(params: ParamsOf<"cueSynth">) {
    this.read(params);
  }

  /** Takes a cue's new parameters. A pattern that is the very same one goes on where it stands. */
  read(params: ParamsOf<"cueSynth">): void {
    this.params = params;
    const { filter } = params;
    this.prepare("freq", params["freq"]);
    this.prepare("dur", params["dur"]);
    this.prepare("amp", params["amp"]);
    this.prepare("cutoff", writtenIn(filter, EFFECTS.frequency));
    this.prepare("q", writtenIn(filter, EFFECTS.resonance));
    this.prepare("pattern", params["pattern"]);
    this.nested = null;
  }

  /** Whether there is anything to step through. */
  get hasSteps(): boolean {
    const { envPerStep, articulate } = this.params;
    return [...this.draws.values()].some(({ pattern }) => pattern) || isOn(envPerStep) || isOn(articulate);
  }

  /** Null when there is nothing more to come. */
  next(): Step | null {
    const configuration = this.draws.get("pattern")?.pattern ? this.nextConfiguration() : {};
    const length = configuration && this.lengthOf(configuration);
    if (!configuration || length === null) return null;
    const pitch = configuration["freq"] ?? this.drawAgain("freq");
    const { filter } = configuration;
    const written = (name: string, value: CueValue | undefined) => {
      const drawn = value ?? this.draw(name);
      return drawn === null ? undefined : (drawNumber(drawn) ?? 0);
    };
    return {
      length: Math.max(SHORTEST, length),
      pitch: pitch === null ? undefined : pitchIn(pitch),
      level: written("amp", configuration["amp"]),
      cutoff: written("cutoff", configuration["cutoff"] ?? writtenIn(filter, EFFECTS.frequency)),
      resonance: written("q", configuration["q"] ?? writtenIn(filter, EFFECTS.resonance)),
      pitchIndex: this.draws.get("freq")?.pattern?.lastIndex,
      lengthIndex: this.draws.get("dur")?.pattern?.lastIndex,
    };
  }

  private prepare(name: string, written: CueValue | undefined): void {
    const known = this.draws.get(name);
    if (!known || !Object.is(known.written, written))
      this.draws.set(name, { written, pattern: stepsIn(written) });
  }

  /** Null for what is no pattern, and for one that has come to its end. */
  private draw(name: string): CueValue {
    return this.draws.get(name)?.pattern?.next() ?? null;
  }

  /** Starts over at its end. */
  private drawAgain(name: string): CueValue {
    const known = this.draws.get(name);
    if (!known?.pattern) return null;
    const drawn = known.pattern.next();
    if (drawn !== null) return drawn;
    this.draws.set(name, { written: known.written, pattern: stepsIn(known.written) });
    return this.draw(name);
  }

  /** Null when a pattern of lengths has none. */
  private lengthOf(configuration: ParamsOf<"cueSynth">): number | null {
    const { dur } = configuration;
    if (dur !== undefined) return positive(drawNumber(dur));
    if (!this.draws.get("dur")?.pattern) {
      const fixed = this.params["dur"];
      return positive(typeof fixed === "object" ? undefined : drawNumber(fixed));
    }
    const drawn = this.drawAgain("dur");
    return drawn === null ? null : drawNumber(drawn) || USUAL_LENGTH;
  }

  /** An empty one where a pattern holds something else; null when there is none to come. */
  private nextConfiguration(): ParamsOf<"cueSynth"> | null {
    this.nested ??= [() => this.drawAgain("pattern")];
    for (let empty = 0; empty < MOST_EMPTY; empty++) {
      const found = this.nested.at(-1)!();
      if (found === null && this.nested.length === 1) return null;
      if (found === null) this.nested.pop();
      else if (!isNode(found, "synthConfig")) return isPlain(found) ? found : {};
      else {
        const inner = configurationsIn(found.args);
        if (!inner) return found.args;
        this.nested.push(inner);
      }
    }
    console.warn("[synth] A pattern holds no step that could be heard");
    return null;
  }
}

/** The steps of a configuration that is a pattern itself, or has patterns; null for a single step. */
function configurationsIn(args: ParamsOf<"cueSynth">): Configurations | null {
  if (isNode(args["pattern"], "pattern")) {
    const pattern = makePatternGenerator(args["pattern"]);
    if (pattern) return () => pattern.next();
  }
  const patterns = STEPPED.flatMap((name) => {
    const written = args[name];
    return isNode(written, "pattern") ? [[name, makePatternGenerator(written)] as const] : [];
  });
  if (patterns.length === 0) return null;
  return () => {
    const drawn: [string, CueValue][] = [];
    for (const [name, pattern] of patterns) {
      const value = pattern?.next() ?? null;
      // The shortest pattern ends the whole configuration.
      if (value === null) return null;
      drawn.push([name, value]);
    }
    return { ...args, ...Object.fromEntries(drawn) };
  };
}

function isPlain(value: CueValue): value is ParamsOf<"cueSynth"> {
  return isRecord(value) && !("type" in value);
}

function pitchIn(value: CueValue): Step["pitch"] {
  if (isRest(value)) return "rest";
  return Array.isArray(value) && value.length > 0 ? value.map(hertzIn) : hertzIn(value);
}

function positive(seconds: number | undefined): number {
  return seconds !== undefined && seconds > 0 ? seconds : USUAL_LENGTH;
}
