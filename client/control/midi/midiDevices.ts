import { readMidi } from "../../../common/midiEvent.ts";
import { makeListeners } from "../../core/listeners.ts";
import { midiIn } from "../devices.ts";

const changes = makeListeners("[midi-in] A change of devices was not shown:");

/** Called when a device comes or goes. */
export const onMidiDevices = changes.add;

export const hasMidi = (): boolean => "requestMIDIAccess" in navigator;

let access: MIDIAccess | null = null;
let asking: Promise<void> | null = null;

/** The names of the devices on this machine that the page listens to. */
export function midiDevices(): string[] {
  return access ? Array.from(access.inputs.values(), nameOf) : [];
}

/** Listens to all devices of this machine, those of later as well. A refusal is asked about again the next time. */
export async function openWebMidi(): Promise<void> {
  if (access) return;
  // Two answers would have each press heard twice.
  asking ??= ask().finally(() => {
    asking = null;
  });
  await asking;
}

async function ask(): Promise<void> {
  if (!hasMidi()) {
    console.log("[midi-in] WebMIDI not available in this browser");
    return;
  }
  try {
    access = await navigator.requestMIDIAccess({ sysex: false });
  } catch (error) {
    console.log(`[midi-in] permission refused (${error instanceof Error ? error.message : error})`);
    return;
  }
  listen(access);
  access.addEventListener("statechange", () => {
    if (access) listen(access);
    changes.tell();
  });
}

function listen({ inputs }: MIDIAccess): void {
  for (const input of inputs.values()) {
    if (input.onmidimessage) continue;
    input.onmidimessage = ({ data }) => {
      const event = data && readMidi(data);
      if (event) midiIn.tell({ ...event, source: nameOf(input) });
    };
    console.log(`[midi-in] listening to "${nameOf(input)}"`);
  }
}

const nameOf = ({ name, id }: MIDIInput): string => name ?? id;
