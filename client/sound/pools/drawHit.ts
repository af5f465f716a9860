/*
 * Draws loudness, place and speed for one hit of a pool from its cue's parameters. Speed follows
 * one rule: a pattern, a range, or a base with an optional spread; bidirectional and reverse then
 * decide the direction. Patterns and turning keep their place per uid between calls, so each call
 * moves them on.
 */
import { within01 } from "../../../common/within01.ts";
import type { ParamsOf, PatternName, PatternValue } from "../../parser/ast.ts";
import { isSwitchedOn } from "../../parser/cueParameter.ts";
import { isNode } from "../../parser/nodes.ts";
import { evalMaybeRandom, type Random } from "../../parser/randomValues.ts";
import { nextSpeedPatternValue, numberIn } from "../voices/steps.ts";
import { nextBidirectionalSpeed } from "./nextBidirectionalSpeed.ts";
import type { FolderCue } from "./poolFolder.ts";

/** What each hit of a pool has for itself. */
export interface HitValues {
  readonly amp: number;
  readonly pan: number;
  /** Negative to play backwards. */
  readonly speed: number;
}

/** All other patterns go through their values in order. */
const DRAWN: readonly PatternName[] = ["Prand", "Pxrand", "Pshuf"];

/** Slower sounds would hardly end. */
const SLOWEST = 0.01;

export function drawHit(cue: FolderCue, uid: string, random: Random = Math.random): HitValues {
  const { params } = cue;
  const amp = numberIn(evalMaybeRandom(params["amp"], random)) ?? 1;
  const pan = numberIn(evalMaybeRandom(params["pan"], random)) ?? 0;
  // A negative panRandom counts as none, and pan is then passed on as written.
  const aside = Math.max(0, numberIn(params["panRandom"]) ?? 0);
  return {
    amp: within01(amp),
    pan: aside > 0 ? Math.min(1, Math.max(-1, pan + between(-aside, aside, random))) : pan,
    speed: drawSpeed(cue, uid, random),
  };
}

function drawSpeed(cue: FolderCue, uid: string, random: Random): number {
  const { params } = cue;
  const written = params["speed"] ?? params["pitch"];
  // A pitchMode that is written wins over a pattern in speed or pitch.
  const rule = params["pitchMode"] ?? (isNode(written, "pattern") ? "pattern" : "none");
  const base = numberIn(evalMaybeRandom(written, random)) ?? 1;
  const spread = numberIn(params["speedRandom"] ?? params["pitchRandom"]) ?? 0;
  const isSpread = rule === "none" && spread > 0;
  const drawInRange = () =>
    between(numberIn(params["pitchMin"]) ?? 0.8, numberIn(params["pitchMax"]) ?? 1.2, random);
  // Called at most once per hit, as every call takes a step of the pattern.
  const nextStep = () => nextSpeedPatternValue(uid, isNode(written, "pattern") ? written : patternIn(params));

  if (isSwitchedOn(cue, "bidirectional")) {
    if (isSpread) {
      // Base 1 with a spread of 0.2 draws from -0.2 to 0.2; a draw of exactly 0 becomes 0.01.
      const fastest = Math.max(SLOWEST, base + spread - 1);
      return hearable(between(-fastest, fastest, random));
    }
    if (rule === "range") return hearable(drawInRange() * (random() < 0.5 ? -1 : 1));
    // The sign of a pattern's step is dropped, as turning sets it: 1, -3, 1 is heard as 1, -3, 1,
    // -3. Kept, the -3 would be turned to 3.
    return nextBidirectionalSpeed(uid, hearable(rule === "pattern" ? Math.abs(nextStep()) : base));
  }

  const isReversed = isSwitchedOn(cue, "reverse");
  let speed = base;
  if (isSpread) {
    const slowest = Math.abs(base) - spread;
    // Reversed, the range itself begins at 0.01, so draws spread evenly over it. Otherwise low may
    // be negative, and whatever falls below 0.01 is raised to it.
    const low = isReversed ? Math.max(SLOWEST, slowest) : slowest;
    // The size is drawn around the base without its sign, which returns afterwards: -1 with a
    // spread of 0.5 lies between -0.5 and -1.5.
    speed = Math.max(SLOWEST, between(low, Math.abs(base) + spread, random)) * (base < 0 ? -1 : 1);
  } else if (rule === "range") speed = drawInRange();
  else if (rule === "pattern") speed = nextStep();
  // Whatever goes backwards already stays so.
  return isReversed ? -Math.abs(speed) : speed;
}

/** `pitchPattern:Pshuf, pitchValues:[0.5, 1, 2]`, the longer spelling of a pattern. */
function patternIn({ pitchPattern = "Prand", pitchValues }: ParamsOf<"cueAudioPool">): PatternValue {
  // Names outside DRAWN become Pseq, and without a list there are no values.
  return {
    type: "pattern",
    name: DRAWN.find((name) => name === pitchPattern) ?? "Pseq",
    values: Array.isArray(pitchValues) ? pitchValues : [],
    repeats: Number.POSITIVE_INFINITY,
  };
}

function hearable(speed: number): number {
  // Zero counts as forwards and becomes 0.01.
  return Math.abs(speed) >= SLOWEST ? speed : speed < 0 ? -SLOWEST : SLOWEST;
}

function between(low: number, high: number, random: Random): number {
  return low + random() * (high - low);
}
