import { existsSync } from "node:fs";
import type { Input, Output } from "@julusian/midi";
import type { MessageFields } from "../../common/messages.ts";
import { readMidi } from "../../common/midiEvent.ts";
import type { MidiPorts } from "../settings/settings.ts";
import { type NotePlayer, playNotes } from "./notePlayer.ts";
import { devicesOf, openWhenThere } from "./openWhenThere.ts";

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
  const output =
    process.platform === "win32" && !ports.out
      ? explainNoPort(new native.Output())
      : attempt("No notes go out", () => openOutput(new native.Output(), ports.out));
  const input = ports.in
    ? attempt("No device is heard", () => openInput(new native.Input(), ports.in ?? "", hear))
    : null;
  const notes = playNotes({
    send: (bytes) => void attempt("A note was lost", () => output?.send(bytes)),
  });
  return {
    play: notes.play,
    close() {
      notes.silence();
      output?.close();
      input?.close();
    },
  };
}

/** Without a name it is a port of its own, which other software can choose. */
function openOutput(port: Output, name: string | undefined) {
  let isOpen = name === undefined;
  const endSearch = name && openWhenThere(port, name, () => (isOpen = true));
  if (!name) port.openVirtualPort("Velmora");
  return {
    send(bytes: number[]): void {
      if (isOpen) port.sendMessage(bytes);
    },
    close(): void {
      if (endSearch) endSearch();
      port.destroy();
    },
  };
}

/** Says what to name in place of a port of our own, which Windows gives to no program. */
function explainNoPort(port: Output): null {
  const found = devicesOf(port).map((name) => `"${name}"`);
  port.destroy();
  const devices = found.length > 0 ? `one of ${found.join(", ")}` : "an instrument, or a virtual cable";
  console.warn(`[MIDI] To hear the notes of "midi" cues, name ${devices} with --midi-out-port.`);
  return null;
}

function openInput(port: Input, name: string, hear: (event: MessageFields<"midi_in">) => void) {
  let source = name;
  port.on("message", (_, bytes) => {
    const event = readMidi(bytes);
    if (event) hear({ ...event, source });
  });
  const endSearch = openWhenThere(port, name, (device) => (source = device));
  return {
    close(): void {
      endSearch();
      port.destroy();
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

function attempt<Result>(consequence: string, work: () => Result): Result | null {
  try {
    return work();
  } catch (error) {
    console.warn(`[MIDI] ${consequence}:`, error instanceof Error ? error.message : error);
    return null;
  }
}
