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
