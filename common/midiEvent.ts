import type { MessageFields } from "./messages.ts";

/** What a device did: a page reads its own devices, and the server those plugged into it, in one form. */
export type MidiEvent = Omit<MessageFields<"midi_in">, "source">;

/** Reads the bytes of one MIDI message; null for the kinds that drive nothing here. */
export function readMidi(bytes: ArrayLike<number>): MidiEvent | null {
  const { 0: status = 0, 1: num = 0, 2: value = 0 } = bytes;
  const ch = (status & 0x0f) + 1;
  switch (status & 0xf0) {
    case 0x80:
      return { kind: "note", ch, num, value, on: false };
    case 0x90:
      return { kind: "note", ch, num, value, on: value > 0 };
    case 0xb0:
      return { kind: "cc", ch, num, value, on: value >= 64 };
    case 0xc0:
      return { kind: "pc", ch, num, value: 0, on: true };
    default:
      return null;
  }
}

/** The key, knob or program that a score waits for. */
export interface MidiSpec {
  readonly kind: MidiEvent["kind"];
  readonly num: number;
  /** 1 to 16; null for any. */
  readonly ch: number | null;
}

const KINDS: Readonly<Record<string, MidiSpec["kind"]>> = { n: "note", c: "cc", p: "pc" };

/** Reads `note60`, `cc:64@1` or `p3`, in any letter case; null for anything else. */
export function parseMidiSpec(written: unknown): MidiSpec | null {
  const text = String(written ?? "").replace(/["']/g, "");
  const parts = /^\s*(n(?:ote)?|cc?|pc?)\s*:?\s*(\d{1,3})\s*(?:@\s*(\d{1,2}))?\s*$/i.exec(text);
  const kind = KINDS[parts?.[1]?.charAt(0).toLowerCase() ?? ""];
  const num = Number(parts?.[2]);
  const ch = parts?.[3] === undefined ? null : Number(parts[3]);
  if (!kind || num > 127 || (ch !== null && (ch < 1 || ch > 16))) return null;
  return { kind, num, ch };
}

/** Writes an event as `parseMidiSpec` reads it. */
export function specToString({ kind, num, ch }: MidiSpec): string {
  return `${kind}${num}${ch === null ? "" : `@${ch}`}`;
}
