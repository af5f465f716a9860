/*
 * Builds the fields for the rhythm and the lifespan of an impulse, and reads them back. Variation
 * of pitch and the number of voices are not asked here: the form takes them from the playback tab
 * and lays these values over them.
 */
import { choiceField, numberField, showWhile, sliderField } from "../../editors/fields.ts";
import type { Impulse, TriggerConfig } from "../../triggers/triggerConfig.ts";
import { type FormPart, free } from "./formPart.ts";

/** How fast the hits of an impulse follow one another, and for how long. */
export function makeImpulseTab(trigger: TriggerConfig | null): FormPart<Impulse> {
  const impulse = trigger?.impulse ?? {};
  const rate = sliderField(
    "Rate",
    { id: "aud-imp-rate", min: 1, max: 60, step: 1, unit: "/min" },
    impulse.rate ?? 30,
  );
  const jitter = sliderField(
    "Jitter",
    { id: "aud-imp-jitter", min: 0, max: 1, step: 0.05 },
    impulse.jitter ?? 0,
  );
  const mode = choiceField(
    "Lifespan Mode:",
    {
      toggle: "Toggle (click to start/stop)",
      gate: "Gate (playhead inside extent)",
      fixed: "Fixed duration",
    },
    impulse.lifespanMode ?? "toggle",
  );
  const range = { min: 0.1, max: 300, step: 0.1 };
  // Marked free, so a change of the duration leaves a cue written by hand as it is. The last 5 is
  // the field's fallback.
  const lifespan = free(numberField("Duration (sec):", range, impulse.lifespan ?? 5, 5));
  showWhile(() => mode.read() === "fixed", mode.control, lifespan.row);
  return {
    parts: [rate, jitter, mode, lifespan].map(({ row }) => row),
    // A duration left over from the fixed mode is not stored with the other modes: null takes its
    // place.
    read: () => ({
      rate: rate.read(),
      jitter: jitter.read(),
      lifespanMode: mode.read(),
      lifespan: mode.read() === "fixed" ? lifespan.read() : null,
    }),
  };
}
