import { within01 } from "../../../common/within01.ts";
import type { AnyPlan } from "../../animation/elementBehaviour.ts";
import { plainSeconds } from "../../animation/lists/stepDurations.ts";
import type { Easing } from "../../control/easeCurves.ts";
import { getEasing } from "../../control/easing.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";

/** What an `o2p(…)` says of its path and of how the object travels it. */
export interface PathPlan extends AnyPlan {
  /** "forward", "reverse" or "alternate"; anything else goes from `start` to `end` and begins anew there. */
  readonly mode: string;
  /** The id of the path. */
  readonly path: string;
  /** Positions 0..1 on the path. Null is where the object was drawn. */
  readonly start: number | null;
  readonly end: number;
  readonly dur: CueValue | undefined;
  /** Seconds of one traversal; of one there and back. */
  readonly seconds: number;
  /** Seconds for each stretch of the path in turn; null for one speed. */
  readonly durs: readonly number[] | null;
  /** Where the path is cut into stretches. */
  readonly at: readonly number[];
  /** One for each traversal in turn. */
  readonly eases: readonly Easing[];
  /** How many traversals there are; 0 for no end. */
  readonly loop: number;
  /** It stays where it has come to. */
  readonly freeze: boolean;
  readonly bipolar: boolean;
  readonly turn: Turn;
  /** The cue that follows each traversal, or the last one; null for none. */
  readonly next: { readonly cue: string; readonly isAfterEach: boolean } | null;
}

/** How an object faces as it travels. Degrees. */
export type Turn =
  | { readonly type: "none" }
  | { readonly type: "heading"; readonly offset: number }
  | { readonly type: "fixed"; readonly angle: number }
  /** Turns for itself; `speed` may follow a signal. */
  | { readonly type: "spin"; readonly speed: CueValue | undefined; readonly direction: number };

const MODES: Readonly<Record<string, string>> = { fwd: "forward", rev: "reverse", alt: "alternate" };

export function readPathPlan(args: ParamsOf<"cueO2P">): PathPlan | null {
  const path = String(args["path"] ?? "").trim();
  if (!path) {
    console.warn("[o2p] Missing path argument.");
    return null;
  }
  const mode = String(args["mode"] ?? "forward")
    .trim()
    .toLowerCase();
  const { dur, start } = args;
  const durs = Array.isArray(dur) ? dur.map((seconds) => (Number(seconds) > 0 ? Number(seconds) : 1)) : null;
  return {
    mode: MODES[mode] ?? mode,
    path,
    shared: { path },
    start: String(start).trim().toLowerCase() === "auto" ? null : toShare(start, 0),
    end: toShare(args["end"], 1),
    dur,
    durs,
    at: readCuts(args["at"]),
    seconds: durs?.[0] ?? plainSeconds(dur, 1),
    eases: readEases(args["ease"] ?? "linear"),
    loop: Math.max(0, Number(args["loop"]) || 0),
    freeze: readFreeze(args),
    bipolar: isOn(args["bipolar"]),
    turn: readTurn(args),
    next: readNext(args),
  };
}

function toShare(value: CueValue | undefined, usual: number): number {
  const share = value === undefined ? usual : Number(value);
  return Number.isFinite(share) ? within01(share) : usual;
}

function readCuts(at: CueValue | undefined): number[] {
  const written = at === undefined ? [] : Array.isArray(at) ? at : [at];
  return written
    .map(Number)
    .filter((cut) => cut > 0 && cut < 1)
    .sort((one, other) => one - other);
}

/** Numbers that scores use in place of names. */
const EASES = [
  "linear",
  "easeInSine",
  "easeOutSine",
  "easeInOutSine",
  "easeInBack",
  "easeOutBack",
  "easeInOutBack",
  "easeInElastic",
  "easeOutElastic",
  "easeInOutElastic",
];

function readEases(ease: CueValue): readonly Easing[] {
  const written = Array.isArray(ease) && ease.length > 0 ? ease : [ease];
  return written.map((one) => getEasing(typeof one === "number" ? (EASES[one] ?? EASES[3]) : one));
}

/** `fill:freeze` says the same; what is written last holds. */
function readFreeze(args: ParamsOf<"cueO2P">): boolean {
  const last = Object.keys(args).findLast((key) => key === "freeze" || key === "fill");
  if (last === "fill") return String(args["fill"]).trim().toLowerCase() === "freeze";
  return isOn(args["freeze"]);
}

function readNext({ next, nextOn }: ParamsOf<"cueO2P">): PathPlan["next"] {
  if (typeof next !== "string" || (nextOn !== "cycle" && nextOn !== "stop")) return null;
  return { cue: next, isAfterEach: nextOn === "cycle" };
}

export function isOn(value: CueValue | undefined): boolean {
  return value === true || value === 1 || value === "1" || value === "true";
}

const TURNS = ["none", "aligned", "offset", "locked", "spin"];

function readTurn(args: ParamsOf<"cueO2P">): Turn {
  const written = String(args["rotate"] ?? 0)
    .trim()
    .toLowerCase();
  const degrees = (name: "rotoffset" | "rotlock" | "rotdir") => Number(args[name]) || 0;
  switch (TURNS[Number(written)] ?? written) {
    case "aligned":
      return { type: "heading", offset: 0 };
    case "offset":
      return { type: "heading", offset: degrees("rotoffset") };
    case "locked":
      return { type: "fixed", angle: degrees("rotlock") };
    case "spin":
      return { type: "spin", speed: args["rotspeed"], direction: degrees("rotdir") || 1 };
    default:
      return { type: "none" };
  }
}
