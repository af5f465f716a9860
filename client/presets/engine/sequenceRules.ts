export interface Step {
  readonly preset: string;
  /** Seconds. */
  readonly dur?: number | undefined;
  readonly ease?: unknown;
}

export interface Sequence {
  readonly steps: readonly Step[];
  /** True without end; a number says how many times it is played. */
  readonly loop: boolean | number;
  readonly defaultDur?: number | undefined;
  readonly defaultEase?: unknown;
}

/** A step that plays a whole sequence begins so. */
export const NESTED = "seq:";

/** Faster steps would be a flood for everybody. */
const SHORTEST_STEP_MS = 50;
/** Sequences that hold each other would grow without end. */
const MOST_STEPS = 10_000;

/** A sequence as it is kept, also as a plain list; null when that is neither. */
export function readSequence(data: unknown): Sequence | null {
  if (Array.isArray(data)) return { steps: data.flatMap(readStep), loop: false };
  if (typeof data !== "object" || data === null || !("steps" in data) || !Array.isArray(data.steps))
    return null;
  const { loop, defaultDur, defaultEase } = data as Partial<Record<string, unknown>>;
  return {
    steps: data.steps.flatMap(readStep),
    loop: typeof loop === "number" ? loop : Boolean(loop),
    defaultDur: secondsOf(defaultDur),
    defaultEase,
  };
}

function readStep(step: unknown): Step[] {
  if (typeof step === "string" || typeof step === "number") return [{ preset: String(step) }];
  if (typeof step !== "object" || step === null || !("preset" in step)) return [];
  const { preset, dur, ease } = step as Partial<Record<string, unknown>>;
  return typeof preset === "string" ? [{ preset, dur: secondsOf(dur), ease }] : [];
}

/** With the steps of nested sequences in their places. One that holds itself is not entered again. */
export function expandSteps(
  steps: readonly Step[],
  find: (name: string) => Sequence | null,
): readonly Step[] {
  const expanded: Step[] = [];
  const enter = (inner: readonly Step[], within: readonly string[], outer?: Step) => {
    for (const { preset, dur = outer?.dur, ease = outer?.ease } of inner) {
      if (expanded.length === MOST_STEPS) return;
      const step = { preset, dur, ease };
      const name = preset.startsWith(NESTED) ? preset.slice(NESTED.length) : "";
      const nested = within.includes(name) ? null : name && find(name);
      if (nested) {
        const { steps, defaultDur = dur, defaultEase = ease } = nested;
        enter(steps, [...within, name], { preset, dur: defaultDur, ease: defaultEase });
      } else expanded.push(step);
    }
  };
  enter(steps, []);
  return expanded;
}

/** How many times it is played. */
export function passesOf(loop: unknown): number {
  if (typeof loop === "number") return Math.max(1, loop);
  return loop ? Number.POSITIVE_INFINITY : 1;
}

/** Until the next step, in ms. */
export const stepTime = (seconds: number) => Math.max(SHORTEST_STEP_MS, seconds * 1000);

interface SequencePlace {
  readonly loopCount: number;
  readonly currentStep: number;
  /** When that step began, in ms after the first one. */
  readonly since: number;
}

/** Where a sequence is so many ms after it has begun; null when it is over. */
export function placeAfter(
  ms: number,
  steps: readonly { readonly dur: number }[],
  loop: number,
): SequencePlace | null {
  const times = steps.map(({ dur }) => stepTime(dur));
  const pass = times.reduce((sum, time) => sum + time, 0);
  const loopCount = pass > 0 ? Math.floor(Math.max(0, ms) / pass) : 0;
  if (loopCount > 0 && loopCount >= loop) return null;
  let since = loopCount * pass;
  for (const [currentStep, time] of times.entries()) {
    if (ms < since + time) return { loopCount, currentStep, since };
    since += time;
  }
  return { loopCount, currentStep: 0, since: loopCount * pass };
}

/** Seconds as a script, a cue or a file says them. */
export function secondsOf(value: unknown): number | undefined {
  const seconds = typeof value === "string" ? Number.parseFloat(value) : value;
  return typeof seconds === "number" && Number.isFinite(seconds) ? seconds : undefined;
}
