import { getEasing } from "../../control/easing.ts";
import { isBound, sampleParam } from "../../control/sampleParam.ts";
import type { ArgsOf, CueValue, ParamsOf } from "../../parser/ast.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { shapeNamed } from "../../score/drawnName.ts";
import { type FadeShape, isFadeMode, shapeOf } from "./fadeShape.ts";
import type { Drawn } from "./opacity.ts";

/** What a fade does when it fires, with the signals that it follows as they stand then. */
export interface FadePlan {
  /** Opacity 0..1 at its start, and where it leads to. */
  readonly from: number;
  readonly to: number;
  /** Seconds. */
  readonly dur: number;
  readonly delay: number;
  /** Seconds after which it ends; 0 for never. */
  readonly time: number;
  /** Null for one that only stops what is under way. */
  readonly shape: FadeShape | null;
}

const OPACITY = { min: 0, max: 1 };
const SECONDS = { min: 0, max: 60 };

export type FadeParams = ParamsOf<"cueFade"> & { readonly mode: string };

/** The parameters by name, with `mode` in every case. `target:inout` is an older spelling of `mode:inout`. */
export function fadeParams(args: ArgsOf<"cueFade">): FadeParams {
  const { mode, target, ...others } = lastOfEach(args);
  const word = String(target).toLowerCase();
  if (mode === undefined && isFadeMode(word)) return { ...others, mode: word };
  return { ...others, ...(target !== undefined && { target }), mode: String(mode ?? "in").toLowerCase() };
}

export function planFade({ mode, ...params }: FadeParams): FadePlan {
  const isOut = mode === "out";
  const dur = sample(params["dur"], SECONDS, 1);
  const times = { dur, hold: seconds(params["hold"]), ease: getEasing(params["ease"]) };
  return {
    from: sample(params["from"], OPACITY, isOut ? 1 : 0),
    to: sample(params["to"], OPACITY, isOut ? 0 : 1),
    dur,
    delay: seconds(params["delay"]),
    time: seconds(params["time"]),
    shape: shapeOf(mode, times),
  };
}

/** The opacity in which its element waits; null for one that only its signal knows, when the cue fires. */
export function waitingOpacity({ mode, from }: ParamsOf<"cueFade">): number | null {
  return isBound(from) ? null : sample(from, OPACITY, mode === "out" ? 1 : 0);
}

/** The element that fades; null where it is not found, and never the whole score. */
export function findTarget(
  { target = "self", uid }: ParamsOf<"cueFade">,
  element: Element | null,
): Drawn | null {
  const isSelf = target === "self";
  const name = String(isSelf ? (uid ?? "") : target).trim();
  const found = isSelf && element ? element : name && shapeNamed(element, name);
  if (found instanceof SVGElement || found instanceof HTMLElement) return found;
  console.warn(`[cueFade] Target "${target}" not resolvable — skipping (no whole-score fallback).`);
  return null;
}

function sample(value: CueValue | undefined, range: typeof OPACITY, usual: number): number {
  const number = isBound(value) ? sampleParam(value, range) : Number(value ?? usual);
  return Number.isFinite(number) ? number : usual;
}

function seconds(value: CueValue | undefined): number {
  return Math.max(0, Number(value) || 0);
}
