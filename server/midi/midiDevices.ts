import { existsSync } from "node:fs";
import type { Input, Output } from "@julusian/midi";
import type { MessageFields } from "../../common/messages.ts";
import { readMidi } from "../../common/midiEvent.ts";
import type { MidiPorts } from "../settings/settings.ts";
import { type NotePlayer, playNotes } from "./notePlayer.ts";

export interface MidiDevices extends Pick<NotePlayer, "play"> {
  close(): void;
}

/**
 * Opens the ports that the settings name. The native package is optional and a machine may have no MIDI at
 * all: then there is one warning, and everything else runs on.
 */
export async function openMidi(
  ports: MidiPorts,
  hear: (event: MessageFields<"midi_in">) => void,
): Promise<MidiDevices> {
  const native = await loadDriver().catch((error: Error) => {
    console.warn(`[MIDI] No notes go out: ${error.message}`);
    return null;
  });
  if (!native) return { play() {}, close() {} };
  const output = attempt("No notes go out", () => openOutput(new native.Output(), ports.out));
  const input = ports.in
    ? attempt("No device is heard", () => openInput(new native.Input(), ports.in ?? "", hear))
    : null;
  const notes = playNotes({
    send: (bytes) => void attempt("A note was lost", () => output?.sendMessage(bytes)),
  });
  return {
    play: notes.play,
    close() {
      notes.silence();
      output?.destroy();
      input?.destroy();
    },
  };
}

async function loadDriver() {
  // The driver would fill the terminal with complaints of its own.
  if (process.platform === "linux" && !existsSync("/dev/snd/seq"))
    throw new Error("this machine has no MIDI.");
  return import("@julusian/midi").catch(() => {
    throw new Error("the package @julusian/midi is not installed.");
  });
}

function openOutput(output: Output, name: string | undefined): Output {
  if (name === undefined) output.openVirtualPort("Velmora");
  else output.openPort(findPort(output, name));
  return output;
}

function openInput(input: Input, name: string, hear: (event: MessageFields<"midi_in">) => void): Input {
  const port = findPort(input, name);
  const source = input.getPortName(port);
  input.on("message", (_, bytes) => {
    const event = readMidi(bytes);
    if (event) hear({ ...event, source });
  });
  input.openPort(port);
  return input;
}

/** Any part of a device's name finds it. */
function findPort(device: Input | Output, name: string): number {
  const names = Array.from({ length: device.getPortCount() }, (_, port) => device.getPortName(port));
  const port = names.findIndex((one) => one.toLowerCase().includes(name.toLowerCase()));
  if (port < 0) throw new Error(`there is no device "${name}" (found: ${names.join(", ") || "none"})`);
  return port;
}

function attempt<Result>(consequence: string, work: () => Result): Result | null {
  try {
    return work();
  } catch (error) {
    console.warn(`[MIDI] ${consequence}:`, error instanceof Error ? error.message : error);
    return null;
  }
}
