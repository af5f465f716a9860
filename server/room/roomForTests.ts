import { type Message, type MessageFields, type MessageType, writeMessage } from "../../common/messages.ts";
import type { OscPacket } from "../../common/oscPacket.ts";
import type { Arriving } from "./ensemble/ensembles.ts";
import type { Line } from "./people/company.ts";
import { openRoom } from "./room.ts";

/** A room without sockets, for tests: pages say something and note what they hear. */
export function rehearse() {
  const packets: OscPacket[] = [];
  const notes: MessageFields<"midi_note">[] = [];
  const stored: unknown[][] = [];
  const list = (name: string) => ({
    put: (...change: unknown[]) => stored.push([name, "put", ...change]) > 0,
    remove: (...change: unknown[]) => void stored.push([name, "remove", ...change]),
    damage: () => undefined,
    membersText: async () => Buffer.from('"items":[{"id":"kept"}]'),
  });
  const room = openRoom({
    osc: { send: (packet) => void packets.push(packet) },
    midi: { play: (note) => void notes.push(note) },
    contributions: {
      annotations: list("annotations"),
      audioObjects: list("audioObjects"),
      dragPositions: {
        put: (...change) => stored.push(["drags", "put", ...change]) > 0,
        reset: (...change) => void stored.push(["drags", "reset", ...change]),
        positions: async () => ({ kick: { x: 1, y: 2 } }),
      },
      notationCues: {
        replace: async (project, { cues, revision }) => {
          stored.push(["notationCues", "replace", project, cues]);
          return { cues, revision: 8, isTaken: revision !== 6 };
        },
        list: async () => ({ cues: ["note(c4)"], revision: 7 }),
      },
    },
  });

  function enter(options: { isHost?: boolean; device?: string } = {}, arriving?: Arriving) {
    let heard: { readonly type: string; readonly text: string }[] = [];
    const line: Line = {
      isHost: options.isHost ?? false,
      device: options.device ?? "a laptop",
      isBehind: () => false,
      flush() {},
      send(frame) {
        const text = String(frame);
        heard.push({ type: JSON.parse(text).type, text });
      },
    };
    const visit = room.join(line, arriving);
    return {
      leave: visit.leave,
      say: <T extends MessageType>(type: T, fields: MessageFields<T>) =>
        visit.receive(writeMessage(type, fields)),
      /** What came since the last question, of this type. */
      hears<T extends MessageType>(type: T): Message<T>[] {
        const wanted = heard.filter((message) => message.type === type);
        heard = heard.filter((message) => message.type !== type);
        return wanted.map(({ text }) => JSON.parse(text));
      },
      /** The types of all that came since the last question, but for the steady ones and what greets whoever comes. */
      hearsTypes(): string[] {
        const types = heard.map(({ type }) => type);
        heard = [];
        return types.filter(
          (type) => !type.endsWith("_snapshot") && type !== "sync" && type !== "client_list",
        );
      },
    };
  }

  return { enter, packets, notes, stored, close: room.close };
}
