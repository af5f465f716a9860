import { parseMidiSpec, specToString } from "../../../common/midiEvent.ts";
import type { MidiInMessage } from "../../control/devices.ts";
import { onMidiPress } from "../../control/midi/midiPresses.ts";
import { makeListeners } from "../../core/listeners.ts";
import { publish } from "../../core/pageGlobals.ts";
import { MIDI_ACTIONS } from "./midiActions.ts";
import { type Binding, bind, readMidiMap } from "./midiMap.ts";

const changes = makeListeners("[midi-in] What was learned is not shown:");

/** Called when something has been learned, or is about to be. */
export const onLearning = changes.add;

/** The next press is for this. */
let awaited: Binding | null = null;

export const learning = (): string | null => awaited?.action ?? null;

/** Binds the next pedal or key that is pressed. Null calls that off. */
export function learn(binding: Binding | null): void {
  awaited = binding;
  changes.tell();
}

function hear(message: MidiInMessage): void {
  const spec = specToString(message);
  if (awaited) {
    bind(spec, awaited);
    learn(null);
    return;
  }
  const map = readMidiMap();
  const { action = "", arg = "" } = map[spec] ?? map[specToString({ ...message, ch: null })] ?? {};
  const found = Object.hasOwn(MIDI_ACTIONS, action) ? MIDI_ACTIONS[action] : undefined;
  if (!found) return;
  console.log(`[midi-in] ${spec} → ${found.label}${arg && ` ${arg}`}`);
  try {
    found.run(arg.trim());
  } catch (error) {
    console.warn("[midi-in] action threw", error);
  }
}

onMidiPress(hear);
publish({ parseMidiSpec });
