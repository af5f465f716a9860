import type { CueValue } from "../parser/ast.ts";

/** What cues ask of the kept positions of control pads, as written in the cue. */
export interface PadPresets {
  /** Keeps the positions of all pads, or of the one with this uid. */
  save(preset: CueValue | undefined, pad: CueValue | undefined): unknown;
  recall(preset: CueValue | undefined, options: PresetMotion): unknown;
  defineSequence(name: string, steps: readonly CueValue[]): unknown;
  playSequence(name: CueValue | undefined, options: PresetMotion & { readonly loop?: CueValue }): unknown;
  stopSequence(): unknown;
}

interface PresetMotion {
  readonly dur?: CueValue;
  readonly ease?: CueValue;
}

let current: PadPresets | null = null;

/** To be called by the module that keeps them. */
export function setPadPresets(presets: PadPresets): void {
  current = presets;
}

/** Null on a page without pads. */
export const padPresets = (): PadPresets | null => current;
