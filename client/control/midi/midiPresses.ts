import { makeListeners } from "../../core/listeners.ts";
import { type MidiInMessage, midiIn } from "../devices.ts";
import { makePressFilter } from "./pedalPresses.ts";

const presses = makeListeners<[message: MidiInMessage]>("[midi-in] A press was lost:");
const isPress = makePressFilter();

/** Called once for each press of a pedal or key that this page hears. */
export const onMidiPress = presses.add;

midiIn.on((message) => {
  if (isPress(message, message.type === "midi_in", performance.now())) presses.tell(message);
});
