import { type OscMessage, oscPacketOf } from "../../common/oscPacket.ts";
import type { NotePlayer } from "../midi/notePlayer.ts";
import type { OscPort } from "../osc/oscPort.ts";
import type { Arrival, Member } from "./company.ts";
import type { Presence } from "./presence.ts";

export interface Outside {
  readonly osc: Pick<OscPort, "send">;
  readonly midi: Pick<NotePlayer, "play">;
}

export type OutsideVoice = ReturnType<typeof speakOutside>;

/** These do not pass through the page's OSC output: one page alone sends them. */
const sentByOneOnly: readonly string[] = ["toggle_claim", "osc_audio_trigger"];

/**
 * Every page fires every cue, and outside software must hear each once: one member speaks for all. What only
 * one page has (a click, a dragged handle) is marked as its own and always goes out.
 */
export function speakOutside(presence: Presence, { osc, midi }: Outside) {
  return {
    sendOsc({ message, from }: { message: OscMessage; from: Member }): void {
      if (!message.own && !sentByOneOnly.includes(message.type) && from !== presence.oscSource()) return;
      const packet = oscPacketOf(message);
      if (packet) osc.send(packet);
    },

    playNote({ message, from }: Arrival<"midi_note">): void {
      if (message.own || from === presence.noteSource()) midi.play(message);
    },
  };
}
