/*
 * Builds the form part for a synth: its wave, pitches, level, durations and envelope. Pitches and
 * durations share one kind of field, which readTones fills by turning the stored value into a
 * mode, a pattern and texts. On reading, the mode decides the shape that is stored: a single
 * value, a list, a pattern, or no duration at all. The stored modes are not consulted on opening,
 * since the shape of the value tells them, so writing and reading have to agree on those shapes.
 */
import { RANGES, USUAL_LEVEL } from "../../../cues/synth/ranges.ts";
import { element } from "../../../ui/element.ts";
import { checkField, choiceField, section, sliderField } from "../../editors/fields.ts";
import { valueRows } from "../../editors/valueRows.ts";
import type { PatternValue, Synth, TriggerConfig } from "../../triggers/triggerConfig.ts";
import { type FormPart, free } from "./formPart.ts";
import { readTones, type StoredTones, type ToneMode } from "./readTones.ts";
import { PATTERNS } from "./variationFields.ts";

/**
 * The keys are what is stored; the texts are only shown.
 */
const WAVES = {
  sine: "Sine",
  square: "Square",
  sawtooth: "Sawtooth",
  triangle: "Triangle",
  noise: "Noise (white)",
  pink: "Noise (pink)",
  brown: "Noise (brown)",
};

export interface SynthTab extends FormPart<Synth> {
  playheadTrigger(): boolean;
}

/** What a synth plays, and the course of each tone. */
export function makeSynthTab(trigger: TriggerConfig | null): SynthTab {
  const synth = trigger?.synth ?? {};
  // These defaults step in only for what is undefined, so a stored sustain of 0 remains 0.
  const { a = 0.02, d = 0, s = 1, r = 0.1 } = synth.env ?? {};
  const wave = choiceField("Wave:", WAVES, synth.wave || "sine");
  const pitches = tonesField(
    "Pitch:",
    { single: "Single", chord: "Chord", sequence: "Sequence" },
    readTones<"chord">(synth.freq, { none: "single", list: "chord", value: "440" }),
    { add: "+ Add Pitch", placeholder: "Hz or note", hint: "Hz, note name (A4), or rand(min,max)" },
  );
  const amp = sliderField(
    "Amp:",
    { id: "synth-amp", min: 0, max: RANGES.level[1], step: 0.01 },
    synth.amp ?? USUAL_LEVEL,
  );
  // A duration of 0 shows as the gate, also when it is the text "0", which readTones alone would
  // take for a single value. A stored 0.5 shows as single, and a list such as 0.5 and 1 as a
  // sequence.
  const durations = tonesField(
    "Duration:",
    { gate: "Gate (region)", single: "Single", sequence: "Sequence" },
    readTones<"gate">(Number(synth.dur) === 0 ? null : synth.dur, {
      none: "gate",
      list: "sequence",
      value: "1",
    }),
    {
      add: "+ Add Duration",
      placeholder: "sec",
      hint: "sec (0 = sustain, or step timing for sequences)",
    },
  );
  // Off unless stored otherwise, while the playback tab has it on by default.
  const playhead = free(
    checkField("▶ Trigger on Playhead Enter", trigger?.playheadTrigger ?? false, "synth-playhead"),
  );
  const seconds = { min: 0, max: 5, step: 0.01, unit: "s" };
  const attack = sliderField("Attack", { id: "synth-attack", ...seconds }, a);
  const decay = sliderField("Decay", { id: "synth-decay", ...seconds }, d);
  const sustain = sliderField("Sustain", { id: "synth-sustain", min: 0, max: 1, step: 0.01 }, s);
  const release = sliderField("Release", { id: "synth-release", ...seconds }, r);
  const perStep = checkField(
    "Retrigger envelope per step (sequences)",
    synth.envPerStep ?? false,
    "synth-env-per-step",
  );

  return {
    parts: [
      wave.row,
      ...pitches.parts,
      amp.row,
      ...durations.parts,
      playhead.row,
      section("grouped", "Envelope (ADSR)", attack, decay, sustain, release, perStep),
    ],
    read: () => ({
      wave: wave.read(),
      ...readPitches(),
      amp: amp.read(),
      ...readDurations(),
      env: { a: attack.read(), d: decay.read(), s: sustain.read(), r: release.read() },
      envPerStep: perStep.read(),
    }),
    playheadTrigger: playhead.read,
  };

  // With no pitch filled in, 440 stands in, so there is something to play in each mode. Pitches
  // remain texts, because a note name or rand(min,max) is allowed as well as a number. With 440
  // and 550, a chord stores the plain list and a sequence wraps it in a pattern; readTones tells
  // the two apart by that.
  function readPitches(): Pick<Synth, "freq" | "pitchMode"> {
    const pitchMode = pitches.mode();
    const [first = "440", ...others] = pitches.values();
    if (pitchMode === "single") return { pitchMode, freq: first };
    const all = [first, ...others];
    return { pitchMode, freq: pitchMode === "chord" ? all : pitches.pattern(all) };
  }

  // The gate stores no duration, and a missing one opens as the gate again. A single length
  // becomes a number, 0 if it is blank or cannot be read as one. A sequence keeps its texts and
  // has at least one step, of 1.
  function readDurations(): Pick<Synth, "dur" | "durMode"> {
    const durMode = durations.mode();
    const all = durations.values();
    if (durMode === "gate") return { durMode };
    if (durMode === "single") return { durMode, dur: Number(all[0]) || 0 };
    return { durMode, dur: durations.pattern(all.length > 0 ? all : ["1"]) };
  }
}

interface Tones<More extends "chord" | "gate"> {
  readonly parts: readonly HTMLElement[];
  mode(): ToneMode<More>;
  values(): string[];
  pattern(values: readonly string[]): PatternValue;
}

/** One value, several at once, or a row of them in some order. */
function tonesField<More extends "chord" | "gate">(
  label: string,
  modes: Readonly<Record<ToneMode<More>, string>>,
  initial: StoredTones<More>,
  { add, placeholder, hint }: { readonly add: string; readonly placeholder: string; readonly hint: string },
): Tones<More> {
  const mode = choiceField(label, modes, initial.mode);
  const pattern = choiceField("Pattern:", PATTERNS, initial.pattern);
  const tones = valueRows({
    values: initial.values,
    attributes: { type: "text", placeholder, "aria-label": label },
    adder: [add, ""],
  });
  const values = element(
    "div",
    { class: "vlm-values" },
    tones.rows,
    tones.adder,
    element("div", { class: "vlm-dialog-hint" }, hint),
  );
  // Typed as a plain string because "gate" is not among the modes of pitches, and the comparison
  // has to work for both kinds. The gate hides the values but leaves the rows as they are, so they
  // are there again when another mode is chosen.
  const follow = () => {
    const now: string = mode.read();
    pattern.row.hidden = now !== "sequence";
    values.hidden = now === "gate";
    if (now !== "gate") tones.allowMany(now !== "single");
  };
  mode.control.addEventListener("change", follow);
  // Setting the first mode fires no change event, so the rows are arranged once by hand.
  follow();
  return {
    parts: [mode.row, pattern.row, values],
    mode: mode.read,
    // Blank rows are dropped, so the list can be empty; both readers bring their own fallback for
    // that.
    values: () => tones.read().filter(Boolean),
    // Takes its values from the caller, so that a fallback gets into the pattern too.
    pattern: (all) => ({ type: "pattern", name: pattern.read(), values: all }),
  };
}
