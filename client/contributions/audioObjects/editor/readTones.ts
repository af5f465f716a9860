import { splitParameters } from "../../../parser/cueParameters.ts";
import type { PitchPattern } from "../../triggers/triggerConfig.ts";
import { patternText } from "../../triggers/triggerConfigToDSL.ts";

const WRITTEN = /^(Pseq|Prand|Pxrand|Pshuf)\((.*)\)$/i;
const NAMES: readonly PitchPattern[] = ["Pseq", "Prand", "Pxrand", "Pshuf"];

/** Pitches can sound together, durations can be left to the playhead. */
export type ToneMode<More extends "chord" | "gate"> = "single" | "sequence" | More;

export interface StoredTones<More extends "chord" | "gate"> {
  readonly mode: ToneMode<More>;
  readonly pattern: PitchPattern;
  /** The texts that stand in the editor's fields. */
  readonly values: readonly string[];
}

interface Usual<More extends "chord" | "gate"> {
  /** Where nothing is stored. */
  readonly none: ToneMode<More>;
  /** What a plain list means. */
  readonly list: ToneMode<More>;
  readonly value: string;
}

/** How a synth's pitches or durations show in an editor. */
export function readTones<More extends "chord" | "gate">(
  stored: unknown,
  { none, list, value }: Usual<More>,
): StoredTones<More> {
  if (Array.isArray(stored)) return { mode: list, pattern: "Pseq", values: stored.map(patternText) };
  if (typeof stored === "object" && stored !== null) {
    const { name, values, args }: { name?: string; values?: unknown; args?: unknown } = stored;
    return {
      mode: "sequence",
      pattern: nameOf(name),
      values: [values ?? args ?? []].flat().map(patternText),
    };
  }
  const [, name, values] = WRITTEN.exec(String(stored ?? "").trim()) ?? [];
  if (name) return { mode: "sequence", pattern: nameOf(name), values: splitParameters(values ?? "") };
  if (stored) return { mode: "single", pattern: "Pseq", values: [String(stored)] };
  return { mode: none, pattern: "Pseq", values: [value] };
}

function nameOf(written = ""): PitchPattern {
  return NAMES.find((name) => name.toLowerCase() === written.toLowerCase()) ?? "Pseq";
}
