/*
 * Turns the written parameters of a synth, with what sounds now laid over them, into the parts of
 * a label and a colour. `synthLabel` collects a group of parts for each topic, drops the groups
 * that say nothing and puts separators between the rest. A part is plain text, or an object with
 * `marked` for the entry that sounds. No state is kept, so the caller passes the live values each
 * time.
 */
import { describeCombination } from "../../control/combination.ts";
import { isOscRef, isSignalRef } from "../../control/paramBinding.ts";
import { pathOf } from "../../control/paramBus.ts";
import type { CueValue, ParamsOf, PatternValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import type { LabelText } from "../../sound/displays/label.ts";
import { RANGES as EFFECTS, writtenIn } from "../../sound/graph/voiceEffects.ts";
import { formatPatternRepeats } from "../../sound/labels/valueTexts.ts";
import { numberIn } from "../../sound/voices/steps.ts";
import { hertzIn, isChord } from "./hertz.ts";
import type { Step } from "./stepPattern.ts";

/** What sounds now, where that differs from what is written. */
export interface LiveValues {
  readonly pitch?: Step["pitch"];
  /**
   * Counts from 0 among the pattern's own entries; a pattern nested in it is a single entry.
   */
  readonly pitchIndex?: number | undefined;
  readonly lengthIndex?: number | undefined;
  readonly amp?: number;
  readonly playbackClients?: readonly string[] | null;
}

type Parts = Exclude<LabelText, string>;

/** Blue for a chord, orange for a sequence, green for a single tone. */
export function synthColour({ freq }: ParamsOf<"cueSynth">): string {
  if (isChord(freq)) return "#6699ff";
  return isNode(freq, "pattern") ? "#ff9933" : "#33aa66";
}

/** `sine | Pseq[~A4,~C5]×inf | env A:.01 | amp 0.080`, with the entry marked that sounds. */
export function synthLabel(params: ParamsOf<"cueSynth">, wave: string, live: LiveValues = {}): LabelText {
  const { dur } = params;
  const amp = live.amp ?? params["amp"];
  // An amp without a number, such as a followed signal, falls back to its text below; 0.1 reads
  // `0.100`.
  const level = numberIn(amp);
  const clients = live.playbackClients ?? [];
  const items: Parts[] = [
    [wave],
    pitchText(params["freq"], live),
    [filterText(params["filter"])],
    [envelopeText(params["env"])],
    dur === undefined ? [] : ["dur ", ...sequenceText(dur, live.lengthIndex)],
    amp === undefined ? [] : [`amp ${level?.toFixed(3) ?? entryText(amp)}`],
    [clients.length > 0 ? `→ ${clients.join(", ")}` : ""],
  ];
  // An empty group and one of empty strings both drop out here. This has to come before the
  // joining, where index 0 must be the first group that is shown.
  const given = items.filter((parts) => parts.some((part) => part !== ""));
  return given.flatMap((parts, index) => (index === 0 ? parts : [" | ", ...parts]));
}

/**
 * Open at its end, so `~A4+50` matches too and keeps its offset.
 */
const NOTE_NAME = /^~?[A-G][#b]?-?\d/i;

function pitchText(written: CueValue | undefined, { pitch, pitchIndex }: LiveValues): Parts {
  // The order decides. A pattern goes on showing its entries during a rest, and a note name wins
  // over the live pitch, so `~A4` reads `A4` and not `440Hz`. A live pitch in turn wins over a
  // written list or signal.
  if (isNode(written, "pattern")) return sequenceText(written, pitchIndex);
  if (pitch === "rest") return ["rest"];
  if (typeof written === "string" && NOTE_NAME.test(written)) return [written.replace("~", "")];
  if (Array.isArray(pitch)) return [`chord[${pitch.map(Math.round).join(",")}]`];
  if (typeof pitch === "number") return [`${Math.round(pitch)}Hz`];
  if (Array.isArray(written)) return [`chord[${written.map(entryText).join(",")}]`];
  if (isSignalRef(written) || isOscRef(written)) return [entryText(written)];
  return [written === undefined ? "" : `${Math.round(hertzIn(written))}Hz`];
}

/** A pattern with the entry marked that sounds now; other values as they are written. */
function sequenceText(value: CueValue, index: number | undefined): Parts {
  if (!isNode(value, "pattern"))
    return [Array.isArray(value) ? value.map(entryText).join(",") : entryText(value)];
  const entries = value.values.map(entryText);
  const repeats = formatPatternRepeats(value.repeats);
  const active = index === undefined ? undefined : entries[index];
  // Without an index, or with one beyond the entries, the pattern is shown whole and unmarked.
  if (index === undefined || active === undefined) return [`${value.name}[${entries.join(",")}]${repeats}`];
  const [before, after] = [entries.slice(0, index), entries.slice(index + 1)];
  // Index 1 of 220, 330, 440 gives `Pseq[220,`, the marked `330` and `,440]×inf`. The commas go
  // with the neighbours, so the mark covers the entry alone.
  return [
    `${value.name}[${before.map((entry) => `${entry},`).join("")}`,
    { marked: active },
    `${after.map((entry) => `,${entry}`).join("")}]${repeats}`,
  ];
}

function filterText(filter: CueValue | undefined): string {
  // `typeof null` is "object" as well, so null needs its own check.
  if (typeof filter !== "object" || filter === null) return "";
  const cutoff = writtenIn(filter, EFFECTS.frequency);
  const resonance = writtenIn(filter, EFFECTS.resonance);
  return [
    String(writtenIn(filter, { names: ["type", "mode"] }) ?? "lp"),
    ...(cutoff === undefined ? [] : [shortText("F:", cutoff)]),
    ...(resonance === undefined ? [] : [shortText("Q:", resonance)]),
  ].join(" ");
}

function envelopeText(envelope: CueValue | undefined): string {
  // The first entry of each row is the label, the others are the names a stage can be written
  // under. Stages left out are skipped, and without any the whole group is empty.
  const stages = [
    ["A:", "a", "attack"],
    ["D:", "d", "decay"],
    ["S:", "s", "sustain"],
    ["R:", "r", "release"],
  ].flatMap(([label = "", ...names]) => {
    const stage = writtenIn(envelope, { names });
    return stage === undefined ? [] : [shortText(label, stage)];
  });
  return stages.length > 0 ? `env ${stages.join(" ")}` : "";
}

/** Of a pattern only the name; numbers below 1 begin with their point. */
function shortText(label: string, value: CueValue): string {
  // The label is dropped as well: a cutoff pattern reads `lp Prand`, without `F:`.
  if (isNode(value, "pattern")) return value.name;
  // Both bounds are strict: 0.7 becomes `.7`, while 0 keeps its only digit.
  const isShare = typeof value === "number" && value > 0 && value < 1;
  return `${label}${isShare ? String(value).replace(/^0/, "") : entryText(value)}`;
}

function entryText(value: CueValue): string {
  if (Array.isArray(value)) return `[${value.map(entryText).join(",")}]`;
  if (isNode(value, "pattern")) return patternText(value);
  if (isNode(value, "funcCall")) return `${value.name}(${value.args.map(entryText).join(",")})`;
  if (isNode(value, "synthConfig")) return "synth(…)";
  // A combination is described as a whole; other signals are shown by their path.
  if (isSignalRef(value)) return value.type === "combine" ? describeCombination(value) : pathOf(value);
  return isOscRef(value) ? pathOf(value) : String(value);
}

/**
 * Round brackets set a nested pattern apart from the outermost one, which has square ones:
 * `Prand(1,2)×3`.
 */
function patternText({ name, values, repeats }: PatternValue): string {
  return `${name}(${values.map(entryText).join(",")})${formatPatternRepeats(repeats)}`;
}
