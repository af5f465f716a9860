import {
  type MessageFields,
  type MessageType,
  readMessage,
  refuse,
  writeMessage,
} from "../../common/messages.ts";
import type { DragPositions, NotationCues } from "../projects/contributions.ts";
import { LARGEST_ITEM } from "../projects/savedList.ts";
import { complainOnce } from "./door/refusedFrames.ts";
import { type Outside, speakOutside } from "./outside/outside.ts";
import { type AnyArrival, type Frame, gatherCompany, type Line, type Member } from "./people/company.ts";
import { keepPresence } from "./people/presence.ts";
import { makeRelay } from "./relay.ts";
import { keepConsoleBuffers } from "./shared/consoleBuffers.ts";
import { rememberForLatecomers } from "./shared/latecomers.ts";
import { shareDrags } from "./shared/sharedDrags.ts";
import { type ItemList, shareItems } from "./shared/sharedItems.ts";
import { shareNotationCues } from "./shared/sharedNotationCues.ts";
import { sharePages } from "./shared/sharedPages.ts";
import { keepTimers } from "./shared/timers.ts";
import { followOpenScores } from "./transport/openScore.ts";
import { shareTransport } from "./transport/sharedTransport.ts";
import { playedFor, whereItStands } from "./transport/transport.ts";

/** How often all pages hear where the room stands. By their answers it knows who is awake. */
const SYNC_MS = 250;

export interface Room {
  /** Takes in a new connection. */
  join(line: Line): Visit;
  tellAll<T extends MessageType>(type: T, fields: MessageFields<T>): void;
  /** Sends a message that is already text to everybody. */
  broadcast(frame: Frame): void;
  /** Whether anybody has the project open. */
  isOpen(project: string): boolean;
  close(): void;
}

export interface Visit {
  /** Never rejects. */
  receive(frame: Frame): Promise<void>;
  leave(): void;
}

export interface RoomOptions extends Outside {
  readonly contributions: {
    readonly annotations: ItemList;
    readonly audioObjects: ItemList;
    readonly dragPositions: DragPositions;
    readonly notationCues: NotationCues;
  };
}

/** The one room of a server: everybody connected, and the transport they share. */
export function openRoom({ osc, midi, contributions }: RoomOptions): Room {
  const company = gatherCompany();
  const presence = keepPresence(company, () => score.project());
  const latecomers = rememberForLatecomers(company);
  const timers = keepTimers(company);
  const buffers = keepConsoleBuffers(company);
  const pages = sharePages(company, (member) => score.hasOtherProject(member));
  const transport = shareTransport(company, {
    isAlone: (member) => score.isAlone(member),
    hasOtherProject: (member) => score.hasOtherProject(member),
    bringBack: tellWhereWeAre,
    onRewound: latecomers.forgetAnimations,
  });
  const score = followOpenScores(company, {
    onOpened: presence.announceSoon,
    isBusy: transport.isBusy,
    measure: transport.measure,
    startAfresh(span) {
      transport.startAfresh(span);
      latecomers.forget();
      timers.forget();
      pages.forget();
      // Pages that still follow the old score must stop at once.
      tellAll();
    },
  });
  const outside = speakOutside(presence, { osc, midi }, transport.isAbout);
  const relay = makeRelay({
    company,
    presence,
    latecomers,
    timers,
    buffers,
    transport,
    score,
    outside,
    pages,
    annotations: shareItems(company, "annotation", contributions.annotations),
    audioObjects: shareItems(company, "audio_object", contributions.audioObjects),
    drags: shareDrags(company, contributions.dragPositions),
    notationCues: shareNotationCues(company, contributions.notationCues),
  });

  const complain = complainOnce();

  function roomState(): MessageFields<"sync">["state"] {
    const now = performance.now();
    const shared = transport.current();
    return {
      ...whereItStands(shared, now),
      isPlaying: shared.isPlaying,
      isNew: transport.isNew() || undefined,
      duration: shared.duration,
      scoreWidth: shared.scoreWidth,
      reversed: shared.reversed,
      canonicalRenderedWidth: score.renderedWidth(),
      project: score.project(),
      startTimestamp: shared.startTimestamp,
      speedMultiplier: shared.speedMultiplier,
      perfClock: { elapsed: playedFor(shared, now), running: shared.played.since !== null },
      ...timers.current(),
    };
  }

  /** The page takes this place, whatever it has made of its own. */
  function tellWhereWeAre(member: Member): void {
    company.tell(member, "sync", { state: roomState(), isInitialSync: true, at: performance.now() });
  }

  function tellAll(): void {
    const word = writeMessage("sync", { state: roomState(), at: performance.now() });
    company.pass(word, ({ line }) => !line.isBehind());
  }

  const ticking = setInterval(() => {
    score.settle();
    transport.stopAtEndWhenEmpty();
    presence.settle();
    outside.settle();
    tellAll();
  }, SYNC_MS);

  return {
    join(line) {
      const member = presence.enter(line);
      company.tell(member, "welcome", { name: member.name, color: member.color });
      tellWhereWeAre(member);
      const multiplier = transport.current().speedMultiplier;
      if (multiplier !== 1) company.tell(member, "set_speed_multiplier", { multiplier });
      latecomers.greet(member);
      timers.greet(member);
      if (presence.hasLeader()) company.tell(member, "has_leader", {});

      return {
        async receive(frame) {
          // Nothing that pages send is longer than one saved item, and to read more would hold up the room's clock.
          const reading =
            frame.length > LARGEST_ITEM
              ? refuse("unreadable", `${frame.length} bytes are too many`)
              : readMessage(String(frame));
          if (!reading.message) return complain(member, reading);
          const { message } = reading;
          // The table pairs each type with its own message, which no union of types can say.
          const role = relay[message.type] as (arrival: AnyArrival) => void | Promise<void>;
          try {
            await role({ message, from: member, frame });
          } catch (error) {
            console.error(`[WS] "${message.type}" from ${member.name} failed:`, error);
          }
        },
        leave() {
          presence.leave(member);
          outside.leave(member, company.members.size === 0);
          buffers.release(member);
          score.left(member);
        },
      };
    },
    tellAll: company.tellAll,
    broadcast: (frame) => company.pass(frame),
    isOpen: (project) => [...company.members].some((member) => member.project === project),
    close() {
      clearInterval(ticking);
      transport.close();
      timers.forget();
      presence.close();
    },
  };
}
