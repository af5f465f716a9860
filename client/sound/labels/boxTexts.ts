/*
 * Builds the one-line text of an info box from a cue's parameters. The three exported formatters
 * differ in their heading and in the table of parts they hand to `boxText`, which joins heading,
 * file and parts with bars. The tables set the order of the parts and which values go unmentioned.
 * The caller chooses how much is told, usually with `parseOverlayLevel`.
 */
import type { CueValue, FileSoundType, ParamsOf } from "../../parser/ast.ts";
import type { ParameterOf } from "../../parser/kinds/cueKinds.ts";
import { formatOverlayValue } from "./valueTexts.ts";

/** What the info box of a sound without a waveform says: "audioFile | bowl.wav | amp:0.5". */

/** How much of a cue is told: nothing, its file, or all that it says. */
export type OverlayLevel = 0 | 1 | 2;

const LEVELS = new Map<string, OverlayLevel>([
  ...["off", "false", "none", "0"].map((word) => [word, 0] as const),
  ...["brief", "short", "min", "1"].map((word) => [word, 1] as const),
]);

/** The cue's `overlay:`; everything when it is left out. */
export function parseOverlayLevel(value: CueValue | undefined): OverlayLevel {
  if (value === undefined || value === null) return 2;
  const word = String(value).trim().toLowerCase();
  // A word outside the table counts as a number if it is one: -1 gives 0 and 3 gives 2. `yes`
  // becomes NaN, which is not <= 0, so it gives 2 as well.
  return LEVELS.get(word) ?? (Number(word) <= 0 ? 0 : 2);
}

interface Part {
  readonly label: string;
  /** The first that is written counts. */
  readonly keys: readonly ParameterOf<FileSoundType>[];
  /** Values that need no mention. */
  readonly usual?: readonly CueValue[];
  /** Shows a number with all decimals that the cue gives it. */
  readonly isRaw?: true;
}

/**
 * Compared without conversion: the number 0 is left out, the text "0" is not.
 */
const UNSET = [0, "", false, null];
const AMP: Part = { label: "amp", keys: ["amp"] };
const PAN: Part = { label: "pan", keys: ["pan"] };
/**
 * Either key is shown as `speed`; if both are written, `speed` wins.
 */
const SPEED: Part = { label: "speed", keys: ["speed", "pitch"] };
const FADE_OUT: Part = { label: "fadeOut", keys: ["fadeout", "fadeOut"], usual: UNSET };

const FILE: readonly Part[] = [
  { ...AMP, usual: [1] },
  { label: "loop", keys: ["loop"], usual: [1], isRaw: true },
  { ...SPEED, usual: [1] },
  { ...PAN, usual: [0] },
  { label: "fadeIn", keys: ["fadein", "fadeIn"], usual: UNSET },
  FADE_OUT,
  { label: "fade", keys: ["fade"], usual: UNSET },
];

/**
 * `amp`, `pan` and `speed` have no usual value here, so `amp:1` is shown for a pool but not for a
 * single file.
 */
const POOL: readonly Part[] = [
  { label: "uid", keys: ["uid"], usual: UNSET, isRaw: true },
  { label: "mode", keys: ["mode"], usual: [...UNSET, "shuffle"], isRaw: true },
  AMP,
  PAN,
  SPEED,
  { label: "poly", keys: ["poly"], usual: [1], isRaw: true },
  FADE_OUT,
];

const IMPULSE: readonly Part[] = [
  { label: "rate", keys: ["rate"], isRaw: true },
  { label: "jitter", keys: ["jitter"], usual: [0] },
  AMP,
  PAN,
  SPEED,
  { label: "poly", keys: ["poly"], usual: [6], isRaw: true },
  { label: "life", keys: ["lifetime"], usual: [...UNSET, "process"], isRaw: true },
  { label: "rel", keys: ["release"] },
];

/** Older cues name their file by `file:`. */
export function formatAudioFileOverlay(
  { file, ...params }: ParamsOf<FileSoundType> & { readonly file?: CueValue },
  level: OverlayLevel,
): string {
  return boxText(["audioFile", params["src"] || file], FILE, params, level);
}

export function formatAudioPoolOverlay(params: ParamsOf<FileSoundType>, level: OverlayLevel): string {
  return boxText(["audioPool", params["path"]], POOL, params, level);
}

export function formatAudioImpulseOverlay(params: ParamsOf<FileSoundType>, level: OverlayLevel): string {
  return boxText(["audioImpulse", params["path"]], IMPULSE, params, level);
}

function boxText(
  [kind, file]: readonly [string, CueValue | undefined],
  parts: readonly Part[],
  params: ParamsOf<FileSoundType>,
  level: OverlayLevel,
): string {
  const more = level < 2 ? [] : parts.flatMap((part) => textOf(part, params));
  // A missing or empty file reads `?`, so the second place is filled at level 1 too.
  return [kind, String(file || "?"), ...more].join(" | ");
}

function textOf({ label, keys, usual = [], isRaw }: Part, params: ParamsOf<FileSoundType>): string[] {
  const value = keys.map((key) => params[key]).find((written) => written !== undefined);
  if (value === undefined || usual.includes(value)) return [];
  // Raw keeps `rate:0.125`, which would otherwise read 0.13. A pattern or random value is an
  // object and is formatted even so, as `String` would not make it readable.
  const text = isRaw && typeof value !== "object" ? String(value) : formatOverlayValue(value);
  return [`${label}:${text}`];
}
