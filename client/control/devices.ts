import type { MidiEvent } from "../../common/midiEvent.ts";
import { onMessage } from "../core/room.ts";
import { makePageEvent } from "../core/windowEvents.ts";

/** From one of this machine's devices, or by way of the room from one of the server's. */
export type MidiInMessage = MidiEvent & { readonly source: string; readonly type?: "midi_in" };

export const midiIn = makePageEvent<MidiInMessage>("velmora:midi-in");

export const oscIn = makePageEvent<{
  readonly address: string;
  readonly args: readonly unknown[] | undefined;
}>("velmora:osc-in");

onMessage("midi_in", midiIn.tell);
