import type { MessageFields } from "../../common/messages.ts";

/** The wire to an instrument. Tests put a recorder in its place. */
export interface MidiOutput {
  send(bytes: number[]): void;
}

export interface NotePlayer {
  play(note: MessageFields<"midi_note">): void;
  /** Ends every note that still sounds: nobody else would. */
  silence(): void;
}

export function playNotes(output: MidiOutput): NotePlayer {
  const sounding = new Map<string, readonly [channel: number, note: number]>();

  function end(channel: number, note: number): void {
    output.send([0x80 | channel, note, 0]);
    sounding.delete(`${channel} ${note}`);
  }

  return {
    play({ ch, note, vel, gate }) {
      const channel = ch - 1;
      const key = inRange(note);
      if (gate === 0) {
        end(channel, key);
        return;
      }
      output.send([0x90 | channel, key, inRange(vel)]);
      sounding.set(`${channel} ${key}`, [channel, key]);
    },
    silence() {
      for (const [channel, note] of sounding.values()) end(channel, note);
    },
  };
}

/** Instruments know whole numbers from 0 to 127. */
export function inRange(value: number): number {
  return Math.max(0, Math.min(Math.round(value), 127));
}
