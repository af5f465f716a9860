import { createHash } from "node:crypto";
import type { AnyMessage } from "../../../common/messages.ts";
import type { Member } from "../people/company.ts";
import { type Transport, whereItStands } from "./transport.ts";

/**
 * Every page crosses every cue by itself, and many of them tell the room. The first word counts; what others
 * say within a second to the same effect is a copy.
 */
const COPY_MS = 1000;
/** On a network that loses its packets, a message can come this much later. After that, the connection is given up. */
const KEPT_MS = 15_000;

export interface Announcement {
  readonly from: unknown;
  /** When it was meant, in ms of the server's monotonic clock. */
  readonly at: number;
  readonly message: AnyMessage;
}

export interface RoomNow {
  readonly transport: Transport;
  readonly isCountingDown: boolean;
}

export function isCopy(said: Announcement, last: Announcement | undefined, room: RoomNow): boolean {
  if (said.message.type === "cue_pause" && room.isCountingDown) return true;
  if (!last || last.from === said.from) return false;
  if (said.message.type === "play") return playsThereAlready(said.message.playheadX, room.transport, said.at);
  return said.at - last.at < COPY_MS && saysTheSame(said.message, last.message, room.transport);
}

/** A room that plays needs no second start, however long ago the first one was. */
function playsThereAlready(playheadX: number, transport: Transport, now: number): boolean {
  const distance = Math.abs(whereItStands(transport, now).playheadX - playheadX);
  return transport.isPlaying && distance <= transport.scoreWidth * 0.02;
}

function saysTheSame(message: AnyMessage, last: AnyMessage, transport: Transport): boolean {
  switch (message.type) {
    case "pause":
      return !transport.isPlaying;
    case "cue_pause":
      return last.type === message.type && last.id === message.id && last.duration === message.duration;
    case "jump":
      // Where a performer goes, a way begins, and what that page meets from then on bears its name.
      return (
        last.type === message.type &&
        last.passage?.way === message.passage?.way &&
        Math.abs(last.playheadX - message.playheadX) <= 10
      );
    case "set_speed_multiplier":
      return (
        last.type === message.type && last.multiplier === message.multiplier && last.tempo === message.tempo
      );
    case "arm_sync":
      // A hand that carries it about says each time where it is.
      return last.type === message.type && last.state === message.state && !message.beside;
    case "cueText":
      return last.type === message.type && last.isOver === message.isOver;
    case "xy_preset_sync":
    case "o2p_preset_sync":
      return !message.own;
    default:
      return true;
  }
}

/** What is remembered of one: there may be very many, and each as long as the presets of a score. */
function outline(message: AnyMessage): AnyMessage {
  switch (message.type) {
    case "arm_sync":
      return { type: message.type, uid: "", state: message.state };
    case "cueText":
      return { type: message.type, cueId: "", isOver: message.isOver };
    case "xy_preset_sync":
    case "o2p_preset_sync":
      return { type: message.type, action: message.action, name: "" };
    default:
      return message;
  }
}

/** What is remembered of a name that a page has chosen. */
export const shortened = (text: string) =>
  text.length > 100 ? createHash("sha256").update(text).digest("base64") : text;

/** What an announcement is about: it is compared with the last one on the same subject. */
export function subjectOf(message: AnyMessage): string {
  switch (message.type) {
    case "arm_sync":
      return `${message.type} ${message.uid}`;
    case "cueText":
      return `${message.type} ${message.cueId}`;
    case "xy_preset_sync":
    case "o2p_preset_sync":
      return JSON.stringify({ ...message, at: null });
    default:
      return message.type;
  }
}

/** Remembers what was announced; answers whether an announcement is the first to say it. */
export function listenForCopies(room: () => RoomNow) {
  /** The oldest first. */
  const heard = new Map<string, Announcement>();

  return function isNews(message: AnyMessage, from: Member): boolean {
    const now = performance.now();
    const at = "at" in message && typeof message.at === "number" ? Math.min(message.at, now) : now;
    const said = { message, from, at };
    const subject = shortened(subjectOf(message));
    if (isCopy(said, heard.get(subject), room())) return false;
    for (const [old, last] of heard) {
      if (at - last.at < KEPT_MS) break;
      if (old !== "play") heard.delete(old);
    }
    heard.delete(subject);
    heard.set(subject, { ...said, message: outline(message) });
    return true;
  };
}
