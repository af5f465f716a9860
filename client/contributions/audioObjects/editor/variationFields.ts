/*
 * Builds the controls for how repeated hits differ from one another and how many may sound
 * together. Stored values are looked for in the playback first and then in the impulse, with a
 * default last. The speed mode decides which speed controls are visible, but a reading returns
 * those of every mode. Older speed settings are turned into a range before the controls are
 * filled, so what is read back has the newer form.
 */
import { element } from "../../../ui/element.ts";
import { checkField, choiceField, showWhile, sliderField } from "../../editors/fields.ts";
import { valueRows } from "../../editors/valueRows.ts";
import type { Impulse, PitchPattern, Playback, TriggerConfig } from "../../triggers/triggerConfig.ts";
import { type FormPart, free } from "./formPart.ts";

/**
 * Serves the synth tab as well. The Record type demands a text for each pattern name, so a new one
 * cannot be forgotten here.
 */
export const PATTERNS: Readonly<Record<PitchPattern, string>> = {
  Pseq: "Pseq (sequential)",
  Prand: "Prand (random)",
  Pxrand: "Pxrand (no repeat)",
  Pshuf: "Pshuf (shuffle)",
};

/**
 * Attributes shared by the two range inputs and the rows of the pattern.
 */
const SPEEDS = { min: "0.01", max: "4", step: "0.1", type: "number", inputmode: "decimal" };

type Variation = Pick<Playback, "syncSelection"> &
  Omit<Impulse, "rate" | "jitter" | "lifespanMode" | "lifespan">;

/** In what the hits of a sound differ, and how many sound at once. */
export function variationFields(trigger: TriggerConfig | null): FormPart<Variation> {
  const { playback, impulse } = trigger ?? {};
  // Older files keep these with the impulse.
  const poly = sliderField(
    "Polyphony",
    { id: "aud-poly", min: 1, max: 16, step: 1 },
    playback?.poly ?? impulse?.poly ?? 1,
  );
  const panRandom = sliderField(
    "Pan Rand",
    { id: "aud-panrand", min: 0, max: 1, step: 0.05 },
    playback?.panRandom ?? impulse?.panRandom ?? 0,
  );
  // Taken whole from one of the two, so that a mode does not get its bounds from the other.
  const stored = speedsOf(playback ?? impulse ?? {});
  const mode = choiceField(
    "Speed:",
    { none: "Fixed", range: "Range", pattern: "Pattern" },
    stored.pitchMode ?? "none",
  );
  const min = speedInput("min", stored.pitchMin ?? 0.8);
  const max = speedInput("max", stored.pitchMax ?? 1.2);
  const range = element("div", { class: "vlm-dialog-row" }, min, "to", max);
  const pattern = choiceField("Pattern:", PATTERNS, stored.pitchPattern ?? "Prand");
  const values = valueRows({
    values: (stored.pitchValues ?? [0.8, 1, 1.2]).map(String),
    attributes: { ...SPEEDS, placeholder: "speed" },
    adder: ["+ Add Value", "1"],
  });
  // Both conditions hang on the same choice; with a fixed speed neither holds, and all of these
  // rows are hidden.
  showWhile(() => mode.read() === "range", mode.control, range);
  showWhile(() => mode.read() === "pattern", mode.control, pattern.row, values.rows, values.adder);
  const reverse = checkField(
    "Reverse playback",
    playback?.reverse ?? impulse?.reverse ?? false,
    "aud-reverse",
  );
  const bidirectional = checkField(
    "Bidirectional (random +/-)",
    playback?.bidirectional ?? impulse?.bidirectional ?? false,
    "aud-bidirectional",
  );
  const sync = checkField(
    "Sync Selection (all clients play same file)",
    playback?.syncSelection !== false,
    "aud-sync-selection",
  );
  return {
    parts: [
      poly.row,
      panRandom.row,
      mode.row,
      range,
      pattern.row,
      values.rows,
      values.adder,
      reverse.row,
      bidirectional.row,
      free(sync).row,
    ],
    // What is hidden is read too, so a range survives while the mode is a pattern. A blank,
    // unreadable or zero speed falls back to 0.8, 1.2 or, in the pattern's list, 1.
    read: () => ({
      poly: poly.read(),
      panRandom: panRandom.read(),
      pitchMode: mode.read(),
      pitchMin: Number(min.value) || 0.8,
      pitchMax: Number(max.value) || 1.2,
      pitchPattern: pattern.read(),
      pitchValues: values.read().map((value) => Number(value) || 1),
      reverse: reverse.read(),
      bidirectional: bidirectional.read(),
      syncSelection: sync.read(),
    }),
  };
}

/** Older files name how far speeds go from the base; that is a range as well. */
function speedsOf(source: Impulse & Pick<Playback, "pitch">): Impulse {
  const { pitchRandom = 0, pitchMode = "none", pitch = 1 } = source;
  // Written as a negation so that NaN also ends here. A mode other than none wins over the old
  // spread.
  if (!(pitchRandom > 0) || pitchMode !== "none") return source;
  // A base of 1 with a spread of 0.2 gives 0.8 to 1.2. With 0.5 and 0.6 the lower end would be
  // below zero, so it is held at 0.01.
  const [pitchMin, pitchMax] = [Math.max(0.01, pitch - pitchRandom), pitch + pitchRandom];
  return { ...source, pitchMode: "range", pitchMin, pitchMax };
}

function speedInput(placeholder: string, value: number): HTMLInputElement {
  // The placeholder vanishes once there is a value, so the label names the field for screen
  // readers.
  const input = element("input", { ...SPEEDS, placeholder, "aria-label": `Speed, ${placeholder}` });
  input.value = String(value);
  return input;
}
