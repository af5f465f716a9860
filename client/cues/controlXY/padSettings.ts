import { parseHmode, parseRotRange, type RotationMode } from "../../control/rotationMath.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";

/** What a `controlXY(…)` says. */
export interface PadSettings {
  readonly uid: string;
  /** The id of what confines the handles; null for the cue's own element. */
  readonly bounds: string | null;
  readonly handles: readonly HandleSettings[];
  readonly hasLabels: boolean;
  /** The least time between two messages of a handle, in ms; null for no messages. */
  readonly oscInterval: number | null;
  readonly oscAddr: string;
  readonly launcher: { readonly slots: number; readonly banks: number } | null;
}

export interface HandleSettings {
  /** The id of the handle's element. */
  readonly id: string;
  readonly knob: KnobSettings | null;
}

/** What is pulled around a handle to turn it. */
export interface KnobSettings {
  readonly id: string;
  /** One is drawn for all handles, and each gets a copy. */
  readonly isShared: boolean;
  readonly mode: RotationMode;
  /** Degrees. */
  readonly range: number;
}

const OSC_INTERVAL_MS = 30;
const SLOTS = 8;
const BANKS = 3;

export function readPad(args: ParamsOf<"cueControlXY">, elementId: string): PadSettings {
  const uid = textOf(args["uid"]) || elementId;
  const bounds = textOf(args["bounds"]);
  return {
    uid,
    bounds: bounds === "self" ? null : bounds || null,
    handles: readHandles(args),
    hasLabels: textOf(args["label"]) === "true",
    oscInterval: readInterval(args["osc"]),
    oscAddr: textOf(args["oscAddr"]) || `controlXY/${uid}`,
    launcher: readLauncher(args),
  };
}

/** `handle:` alone names what is moved. Beside `touchpt:` it names what turns them. */
function readHandles({ touchpt, handle, hmode, rotRange }: ParamsOf<"cueControlXY">): HandleSettings[] {
  const ids = listOf(touchpt ?? handle);
  const modes = parseHmode(hmode, ids.length);
  const isShared = !Array.isArray(handle);
  const knobs = touchpt === undefined || handle === undefined ? [] : listOf(handle);
  return ids.map((id, index) => {
    const knob = isShared ? knobs[0] : knobs[index];
    if (!knob) return { id, knob: null };
    const mode = modes[index] || "continuous";
    return { id, knob: { id: knob, isShared, mode, range: parseRotRange(rotRange, mode) } };
  });
}

function readInterval(osc: CueValue | undefined): number | null {
  if (textOf(osc) === "false") return null;
  return typeof osc === "number" ? Math.max(0, osc) : OSC_INTERVAL_MS;
}

function readLauncher({ launcher, banks }: ParamsOf<"cueControlXY">): PadSettings["launcher"] {
  if (textOf(launcher) === "false" || launcher === 0) return null;
  return { slots: countOf(launcher, SLOTS), banks: countOf(banks, BANKS) };
}

function countOf(value: CueValue | undefined, usual: number): number {
  return typeof value === "number" && value >= 1 ? Math.floor(value) : usual;
}

function listOf(value: CueValue | undefined): string[] {
  return (Array.isArray(value) ? value : [value]).map(textOf);
}

function textOf(value: CueValue | undefined): string {
  return value === undefined || value === null || typeof value === "object" ? "" : String(value).trim();
}
