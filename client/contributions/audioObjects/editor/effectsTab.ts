/*
 * Builds the controls for filter, delay and reverb, and reads them back as one set of effects.
 * Each effect has its own switch, and a stored effect starts switched on. The form calls read for
 * the playback of every type, and once more for the synth's own settings, so reading must not
 * change anything.
 */
import { checkField, choiceField, section, showWhile, sliderField } from "../../editors/fields.ts";
import type { Effects, TriggerConfig } from "../../triggers/triggerConfig.ts";
import type { FormPart } from "./formPart.ts";

const FILTERS = { lowpass: "Lowpass", highpass: "Highpass", bandpass: "Bandpass", notch: "Notch" };

/** What a sound runs through. Null for what is switched off. */
export function makeEffectsTab(trigger: TriggerConfig | null): FormPart<Effects> {
  const { playback, synth } = trigger ?? {};
  // A synth stores its effects in both places, a file only in its playback. The synth's own come
  // first, and null there falls through to the playback.
  const filter = synth?.filter ?? playback?.filter;
  const delay = synth?.delay ?? playback?.delay;
  const reverb = synth?.reverb ?? playback?.reverb;
  // Ids begin with "synth-" for every type of object, because the tab is shared.
  const slider = (
    name: string,
    id: string,
    min: number,
    max: number,
    step: number,
    value: number,
    unit = "",
  ) => sliderField(name, { id: `synth-${id}`, min, max, step, unit }, value);

  const filterOn = checkField("Enable", Boolean(filter), "synth-filter-enable");
  const type = choiceField("Type", FILTERS, filter?.type || "lowpass");
  const cutoff = slider("Cutoff", "filter-cutoff", 20, 20_000, 10, filter?.freq ?? 1200, "Hz");
  const q = slider("Q", "filter-q", 0.1, 30, 0.1, filter?.q ?? Math.SQRT1_2);

  const delayOn = checkField("Enable", Boolean(delay), "synth-delay-enable");
  const delayTime = slider("Time", "delay-time", 0.01, 2, 0.01, delay?.time ?? 0.25, "s");
  const feedback = slider("Feedback", "delay-fb", 0, 0.95, 0.01, delay?.fb ?? 0.25);
  const delayMix = slider("Mix", "delay-mix", 0, 1, 0.01, delay?.mix ?? 0.2);

  const reverbOn = checkField("Enable", Boolean(reverb), "synth-reverb-enable");
  const reverbMix = slider("Mix", "reverb-mix", 0, 1, 0.01, reverb?.mix ?? 0.2);
  const reverbTime = slider("Time", "reverb-time", 0.1, 6, 0.1, reverb?.time ?? 1.8, "s");
  const damp = slider("Damp", "reverb-damp", 200, 12_000, 100, reverb?.damp ?? 1800, "Hz");

  // The filter's fields stay in view when it is off and are only marked, while those of delay and
  // reverb are shown and hidden by showWhile.
  const dim = () => {
    for (const { row } of [type, cutoff, q]) row.classList.toggle("is-off", !filterOn.read());
  };
  filterOn.control.addEventListener("change", dim);
  // The listener hears later changes only, so the first state is set by hand.
  dim();
  const effect = (heading: string, isOn: typeof filterOn, ...fields: { readonly row: HTMLElement }[]) => {
    const rows = fields.map(({ row }) => row);
    showWhile(isOn.read, isOn.control, ...rows);
    return section("grouped", heading, isOn, ...rows);
  };
  return {
    parts: [
      section("grouped", "Filter", filterOn, type, cutoff, q),
      effect("Delay", delayOn, delayTime, feedback, delayMix),
      effect("Reverb", reverbOn, reverbMix, reverbTime, damp),
    ],
    // Null says that an effect is off. Its fields keep their values meanwhile, so switching it on
    // again before closing brings back what was set.
    read: () => ({
      filter: filterOn.read() ? { type: type.read(), freq: cutoff.read(), q: q.read() } : null,
      delay: delayOn.read() ? { time: delayTime.read(), fb: feedback.read(), mix: delayMix.read() } : null,
      reverb: reverbOn.read() ? { mix: reverbMix.read(), time: reverbTime.read(), damp: damp.read() } : null,
    }),
  };
}
