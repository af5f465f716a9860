import { seedOf } from "../../../common/seededRandom.ts";
import { bindParam, isOscRef, isSignalRef } from "../../control/paramBinding.ts";
import type { CueOf, CueValue } from "../../parser/ast.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import type { ParameterOf } from "../../parser/kinds/cueKinds.ts";
import { nameForAll } from "../../score/sharedElement.ts";

export type TextCue = CueOf<"cueText">;

const MODES = ["pick", "cycle", "shuffle", "scroll", "ticker", "reveal"] as const;

/** How the items are shown: one of them, one after the other, or all together. */
export type TextMode = (typeof MODES)[number];

export interface TextCueParams {
  /** Null for a cue that says nothing. */
  readonly mode: TextMode | null;
  /** A list, a text or the name of a file. */
  readonly content: CueValue;
  readonly unit: string;
  /** Seconds for each item. */
  readonly dur: number;
  /** Px a second. */
  readonly speed: number;
  /** Ms. */
  readonly fade: number;
  /** "center", "self" or the id of an element. */
  readonly target: string;
  /** Px on the screen; units of the drawing for what is revealed in it. */
  readonly offsetX: number;
  readonly offsetY: number;
  readonly pad: number;
  /** Declarations that win over all others. */
  readonly style: string;
  readonly uid: string;
  /** Passes; Infinity for no end. */
  readonly loop: number;
  readonly trig: string;
  /** All screens show what one of them has drawn by chance. */
  readonly sync: boolean;
  readonly isRightwards: boolean;
  /** Its last text stays, and something is seen of it before it starts. */
  readonly hold: boolean;
  readonly hide: boolean;
  readonly bg: string;
  /** Seconds that a revealed text stays complete, and those of its end. */
  readonly linger: number;
  readonly fadeout: number;
  /** Units of the drawing to which a text revealed in it is wrapped. */
  readonly width: number;
  readonly wrap: boolean;
  readonly next: string | null;
  readonly autostart: boolean;
}

export function parseTextParams(
  { args }: TextCue,
  cueElement: Element | null,
  // The others find it under the same name, also where nothing has an id.
  name = cueElement?.id ||
    `cueText_${seedOf((cueElement && nameForAll(cueElement)) ?? JSON.stringify(args))}`,
): TextCueParams {
  const written = lastOfEach(args);
  const mode = MODES.find((key) => !EMPTY.has(written[key])) ?? null;
  const number = (key: ParameterOf<"cueText">) => numberOf(written[key]);
  return {
    mode,
    content: mode && written[mode]!,
    unit: wordOf(written["unit"] ?? written["mode"]),
    dur: number("dur") || 2,
    speed: speedOf(written["speed"]),
    fade: number("fade") || 300,
    target: wordOf(written["target"]) || "center",
    offsetX: number("offsetX") || 0,
    offsetY: number("offsetY") || 0,
    pad: number("pad") || 16,
    style: wordOf(written["style"]),
    uid: textOf(written["uid"]) || name,
    loop: passesOf(written["loop"]),
    trig: wordOf(written["trig"]).toLowerCase(),
    sync: isTrue(written["sync"]),
    isRightwards: wordOf(written["direction"] ?? written["dir"]) === "right",
    hold: isTrue(written["hold"]),
    hide: isTrue(written["hide"]) || isOne(written["hide"]),
    bg: wordOf(written["bg"]),
    linger: orElse(number("linger"), 8),
    fadeout: orElse(number("fadeout"), 3),
    width: orElse(number("width"), 300),
    wrap: !/^(?:0|false|no|off)$/i.test(textOf(written["wrap"])),
    next: textOf(written["next"]) || null,
    autostart: textOf(written["autostart"]).trim() === "1",
  };
}

const EMPTY: ReadonlySet<CueValue | undefined> = new Set([undefined, null, "", 0, false]);

/** Some editors write quotes within quotes. */
export function unquote(text: string): string {
  return text.replace(/^['"`]+|['"`]+$/g, "");
}

const wordOf = (value: CueValue | undefined) => unquote(textOf(value));

export function textOf(value: CueValue | undefined): string {
  return value === undefined || value === null || typeof value === "object" ? "" : String(value);
}

const numberOf = (value: CueValue | undefined) => Number.parseFloat(textOf(value));
const orElse = (value: number, otherwise: number) => (Number.isNaN(value) ? otherwise : value);
const isTrue = (value: CueValue | undefined) => value === true || value === "true";
const isOne = (value: CueValue | undefined) => value === 1 || value === "1";

function passesOf(value: CueValue | undefined): number {
  if (value === 0 || value === "0" || value === "inf") return Number.POSITIVE_INFINITY;
  return Math.trunc(numberOf(value)) || 1;
}

/** What it follows is read once: a text keeps its speed. */
function speedOf(value: CueValue | undefined): number {
  if (!isSignalRef(value) && !isOscRef(value)) return numberOf(value) || 60;
  const binding = bindParam(value, () => {}, { min: 10, max: 400 });
  binding.unbind();
  return Number.isFinite(binding.value) && binding.value > 0 ? binding.value : 60;
}
