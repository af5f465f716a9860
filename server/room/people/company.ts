import {
  type AnyMessage,
  type Message,
  type MessageFields,
  type MessageType,
  writeMessage,
} from "../../../common/messages.ts";
import type { Attention } from "./attention.ts";

/** One text frame: as it came in, or written here. */
export type Frame = string | Buffer;

/** One client's connection, as the room sees it. */
export interface Line {
  /** A page on the machine that runs the server. */
  readonly isHost: boolean;
  /** The device's network address, which all behind one proxy share. */
  readonly device: string;
  send(frame: Frame): void;
  /** Sends at once what otherwise waits for the end of the event loop's turn. */
  flush(): void;
  /** Whether so much waits to be sent to it that a further "sync" would only come too late. */
  isBehind(): boolean;
}

export interface Member {
  readonly line: Line;
  name: string;
  color: string;
  /** The project it has open, as far as it told. */
  project: string | null;
  /** For a window without a score: the project to whose pages it belongs. */
  beside: string | null;
  /** The performer has yet to choose a project at the start screen. */
  isAtStartScreen: boolean;
  /** What it last reported of its score. */
  score: Message<"score_meta"> | null;
  oscOutput: boolean;
  /** When the page last answered a "sync" message; null for a client that answers none. */
  attention: Attention | null;
}

/** A message that came in, with the text it came as: others receive that text. */
export interface Arrival<T extends MessageType> {
  readonly message: Message<T>;
  readonly from: Member;
  readonly frame: Frame;
}

export interface AnyArrival {
  readonly message: AnyMessage;
  readonly from: Member;
  readonly frame: Frame;
}

/** Tells somebody that the room does not do as they wish, in words for the page to show. */
export function tellOfLimit({ line, project }: Member, text: string): void {
  if (project !== null) line.send(writeMessage("disk_notice", { project, text }));
}

/** Everybody connected, in order of connection, and how to speak to them. */
export interface Company {
  readonly members: ReadonlySet<Member>;
  add(member: Member): void;
  remove(member: Member): void;
  tell<T extends MessageType>(member: Member, type: T, fields: MessageFields<T>): void;
  tellAll<T extends MessageType>(type: T, fields: MessageFields<T>): void;
  tellOthers<T extends MessageType>(from: Member, type: T, fields: MessageFields<T>): void;
  /** Sends one frame to every member that `hears` it. */
  pass(frame: Frame, hears?: (member: Member) => boolean): void;
}

export function gatherCompany(): Company {
  const members = new Set<Member>();

  function pass(frame: Frame, hears: (member: Member) => boolean = () => true): void {
    // One encoding serves all.
    const bytes = typeof frame === "string" ? Buffer.from(frame) : frame;
    for (const member of members) if (hears(member)) member.line.send(bytes);
  }

  return {
    members,
    add: (member) => members.add(member),
    remove: (member) => members.delete(member),
    tell: (member, type, fields) => member.line.send(writeMessage(type, fields)),
    tellAll: (type, fields) => pass(writeMessage(type, fields)),
    tellOthers: (from, type, fields) => pass(writeMessage(type, fields), (member) => member !== from),
    pass,
  };
}
