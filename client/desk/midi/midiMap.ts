import { storage } from "../../core/storage.ts";

/** What a pedal or key has been taught. */
export interface Binding {
  /** Names one of `MIDI_ACTIONS`. */
  readonly action: string;
  readonly arg?: string;
}

/** By the texts of MIDI specs, such as "cc64@1". */
export type MidiMap = Readonly<Record<string, Binding>>;

const KEY = "velmoraMidiMap";

/** Reads what this browser remembers. */
export function readMidiMap(): MidiMap {
  try {
    const stored: unknown = JSON.parse(storage.get(KEY) ?? "{}");
    const entries = typeof stored === "object" && stored ? Object.entries(stored) : [];
    return Object.fromEntries(entries.filter(([, binding]) => typeof binding?.action === "string"));
  } catch {
    return {};
  }
}

export function bind(spec: string, binding: Binding | null): void {
  const { [spec]: _, ...others } = readMidiMap();
  storage.set(KEY, JSON.stringify(binding ? { ...others, [spec]: binding } : others));
}
