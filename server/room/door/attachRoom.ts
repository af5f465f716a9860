import type { Server } from "node:http";
import { openMidi } from "../../midi/midiDevices.ts";
import { type OscPort, openOsc } from "../../osc/oscPort.ts";
import type { MidiPorts, OscPorts } from "../../settings/settings.ts";
import { openRoom, type Room, type RoomOptions } from "../room.ts";
import { openRoomDoor } from "./roomDoor.ts";

export interface AttachedRoom extends Pick<Room, "broadcast" | "isOpen"> {
  /** Lets the ports to outside software change while the server runs. */
  readonly osc: Pick<OscPort, "listen" | "listeningPort" | "sendTo">;
  /** Says goodbye to all pages and ends the notes that still sound. */
  close(): void;
}

export interface RoomSettings extends Pick<RoomOptions, "contributions"> {
  /** Left out: outside software hears nothing and is not heard. */
  readonly osc?: OscPorts | undefined;
  /** The address under which a proxy serves the room. */
  readonly address?: URL | undefined;
  /** Left out: no MIDI port is opened. */
  readonly midi?: MidiPorts | undefined;
}

/** Opens the room on an HTTP server, with its ports to outside software. */
export async function attachRoom(server: Server, settings: RoomSettings): Promise<AttachedRoom> {
  const osc = openOsc((message, device) => room.hearOsc(message, device));
  const midi = settings.midi
    ? await openMidi(settings.midi, (event) => room.tellAll("midi_in", event))
    : { play() {}, close() {} };
  const room = openRoom({ osc, midi, contributions: settings.contributions });
  const door = openRoomDoor(server, room, settings.address);

  if (settings.osc) {
    const { in: port, out } = settings.osc;
    await osc.sendTo(out);
    await osc.listenWhenFree(port);
  }

  return {
    broadcast: room.broadcast,
    isOpen: room.isOpen,
    osc,
    close() {
      door.close();
      room.close();
      osc.close();
      midi.close();
    },
  };
}
