import type { CueOf, CueValue } from "../../parser/ast.ts";
import type { ParameterOf } from "../../parser/kinds/cueKinds.ts";

export interface MetronomeSettings {
  readonly bpm: number;
  readonly perBar: number;
  /** "self" flashes an element; all others are shapes over the score. */
  readonly visual: string;
  readonly showsNumber: boolean;
  /** Of the shape, in px. */
  readonly size: number;
  readonly colour: string;
  /** The shape goes with the score. Others stay where the screen has them at the start. */
  readonly scrolls: boolean;
  /** What it beats over, by its id, in place of the cue's own element. */
  readonly target: string;
  readonly hidesCue: boolean;
  readonly clicks: boolean;
  /** Outside software hears of each beat. */
  readonly tellsBeats: boolean;
  /** How long it beats; 0 for as long as nobody stops it. */
  readonly holdMs: number;
}

const USUAL_BPM = 120;
/** Nobody hears single beats beyond this, and a page would do nothing else. */
const MOST_BPM = 6000;
const USUAL_BEATS = 4;
const USUAL_SIZE = 50;

export function readMetronome({ args }: CueOf<"cueMetronome">): MetronomeSettings {
  const written = new Map(args.map(({ type, value }) => [type, value]));
  const word = (key: ParameterOf<"cueMetronome">) => wordIn(written.get(key)).toLowerCase();
  const isOn = (key: ParameterOf<"cueMetronome">) => ["1", "true"].includes(word(key));
  const bpm = numberIn(written.get("bpm"));
  const beats = numberIn(written.get("beats"));
  const size = numberIn(written.get("size"));
  return {
    bpm: bpm > 0 ? Math.min(bpm, MOST_BPM) : USUAL_BPM,
    perBar: Math.max(1, Math.floor(beats || USUAL_BEATS)),
    visual: word("visual") || "circle",
    showsNumber: !["0", "false"].includes(word("showcount")),
    size: size > 0 ? size : USUAL_SIZE,
    colour: wordIn(written.get("colour") ?? written.get("color")) || "red",
    scrolls: word("position") === "scrolling",
    target: wordIn(written.get("target")),
    hidesCue: (word("hideTrigger") || word("hideTarget") || "1") === "1",
    clicks: isOn("audio"),
    tellsBeats: isOn("osc"),
    holdMs: Math.max(0, numberIn(written.get("hold")) || 0) * 1000,
  };
}

export function barMs({ bpm, perBar }: MetronomeSettings): number {
  return (60_000 / bpm) * perBar;
}

function wordIn(value: CueValue | undefined): string {
  return ["string", "number", "boolean"].includes(typeof value) ? String(value).trim() : "";
}

function numberIn(value: CueValue | undefined): number {
  const number = wordIn(value) === "" ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : Number.NaN;
}
