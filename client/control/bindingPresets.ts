/** Usual limits of common parameters, offered to project scripts that bind their own. */
export const BindingPresets = {
  frequency: { min: 20, max: 20000, default: 440 },
  amplitude: { min: 0, max: 1, default: 0.1 },
  pan: { min: -1, max: 1, default: 0 },
  filterFreq: { min: 20, max: 20000, default: 1000 },
  filterQ: { min: 0.1, max: 30, default: 1 },
  delayTime: { min: 0, max: 2, default: 0.25 },
  feedback: { min: 0, max: 0.99, default: 0.3 },
  mix: { min: 0, max: 1, default: 0.5 },
  rate: { min: 0.1, max: 10, default: 1 },
  pitch: { min: 0.25, max: 4, default: 1 },
} as const;

export type BindingPreset = (typeof BindingPresets)[keyof typeof BindingPresets];

const NAMES: Readonly<Record<keyof typeof BindingPresets, readonly string[]>> = {
  frequency: ["freq", "frequency"],
  amplitude: ["amp", "amplitude", "gain"],
  pan: ["pan"],
  filterFreq: ["cutoff", "filterfreq"],
  filterQ: ["q", "resonance"],
  delayTime: ["delaytime", "delay"],
  feedback: ["feedback", "fb"],
  mix: ["mix", "wet"],
  rate: ["rate", "speed"],
  pitch: ["pitch"],
};

const byName = new Map(
  Object.entries(NAMES).flatMap(([preset, names]) =>
    names.map((name) => [name, BindingPresets[preset as keyof typeof BindingPresets]] as const),
  ),
);

/** The preset of a parameter name in any letter case; an empty record for an unknown one. */
export function getPreset(parameter: string): BindingPreset | Record<string, never> {
  return byName.get(parameter.toLowerCase()) ?? {};
}
