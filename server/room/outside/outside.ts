import type { MessageFields } from "../../../common/messages.ts";
import { type OscMessage, oscPacketOf } from "../../../common/oscPacket.ts";
import { inRange, type NotePlayer } from "../../midi/notePlayer.ts";
import type { OscPort } from "../../osc/oscPort.ts";
import type { Arrival, Member } from "../people/company.ts";
import type { Leadership } from "../people/leadership.ts";
import { speakWithOneVoice } from "./oneVoice.ts";

export interface Outside {
  readonly osc: Pick<OscPort, "send">;
  readonly midi: Pick<NotePlayer, "play">;
}

/** Addresses that do not pass through the page's OSC output: one page alone sends them. */
const sentByOneOnly: readonly string[] = ["toggle_claim", "osc_audio_trigger"];

/**
 * Every page fires every cue, and outside software must hear each once: one member speaks for all. What only
 * one page has (a click, a dragged handle) is marked as its own and always goes out.
 */
export function speakOutside(
  leadership: Leadership,
  { osc, midi }: Outside,
  isAbout: (elapsedTime: number, at: number) => boolean,
) {
  const oscVoice = speakWithOneVoice(leadership.oscSource);
  const noteVoice = speakWithOneVoice(leadership.noteSource);
  /** The notes that sound, and who plays them: null for what every page plays. */
  const sounding = new Map<
    string,
    { readonly end: MessageFields<"midi_note">; readonly by: Member | null }
  >();

  function play(played: MessageFields<"midi_note">, by: Member | null): void {
    midi.play(played);
    const { ch, gate } = played;
    const note = inRange(played.note);
    const key = `${ch} ${note}`;
    if (gate) sounding.set(key, { end: { ch, note, vel: 0, gate: 0 }, by });
    else sounding.delete(key);
  }

  return {
    sendOsc({ message, from }: { message: OscMessage; from: Member }): void {
      const packet = oscPacketOf(message);
      if (!packet) return;
      const speak = () => osc.send(packet);
      const { address: subject, args } = packet;
      if (message.own || sentByOneOnly.includes(message.type)) speak();
      else if (message.at !== undefined) {
        const { at, elapsedTime, event } = message;
        const isAstray = elapsedTime !== undefined && !isAbout(elapsedTime, at);
        oscVoice.hear({ from, subject, text: args.join(), at, elapsedTime, event, isAstray, speak });
      } else if (from === leadership.oscSource()) speak();
    },

    playNote({ message, from }: Arrival<"midi_note">): void {
      const speak = () => play(message, message.own ? from : null);
      if (message.own) speak();
      else if (message.at !== undefined) {
        const { ch, note, gate, at, elapsedTime, event } = message;
        const subject = `${ch} ${gate ? "on" : "off"}`;
        const isAstray = elapsedTime !== undefined && !isAbout(elapsedTime, at);
        noteVoice.hear({ from, subject, text: String(note), at, elapsedTime, event, isAstray, speak });
      } else if (from === leadership.noteSource()) speak();
    },

    /** Ends the notes that nobody will end any more: those of a member who has left, or all. */
    endNotes(of: Member | "all"): void {
      for (const { end, by } of [...sounding.values()]) if (of === "all" || by === of) play(end, null);
    },

    /** To be called now and then: the page that speaks may have fallen silent. */
    settle(): void {
      oscVoice.settle();
      noteVoice.settle();
    },
  };
}
