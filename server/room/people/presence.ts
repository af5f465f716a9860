import { randomInt } from "node:crypto";
import type { MessageFields } from "../../../common/messages.ts";
import { afterAnswer, isAwake } from "./attention.ts";
import type { Arrival, Company, Line, Member } from "./company.ts";
import { chooseSpeaker, type Leader, mayLead } from "./leadership.ts";

/** Changes this close together go out as one list. */
const JOIN_MS = 50;

const guestColors = ["#ff9999", "#99c2ff", "#99e699", "#ffeb99", "#d9b3ff", "#ffcc99"] as const;

export type Presence = ReturnType<typeof keepPresence>;

/** Who is here, who leads the animations and whose OSC goes out; everybody is told when it changes. */
export function keepPresence(company: Company, project: () => string | null) {
  let leader: Leader | null = null;
  let timer: NodeJS.Timeout | null = null;
  let lastList = "";
  let announced: Member | null = null;

  const speaker = (able: readonly Member[]) =>
    chooseSpeaker(able, leader?.member ?? null, project(), performance.now());
  const oscSource = () => speaker([...company.members].filter((member) => member.oscOutput));

  function announceSoon(): void {
    timer ??= setTimeout(announce, JOIN_MS);
  }

  function announce(): void {
    timer = null;
    const source = oscSource();
    announced = source;
    const clients: MessageFields<"client_list">["clients"] = [...company.members].map((member) => ({
      name: member.name,
      color: member.color,
      leader: member === leader?.member,
      oscSource: member === source,
      oscOutput: member.oscOutput,
    }));
    const list = JSON.stringify(clients);
    if (list === lastList) return;
    lastList = list;
    company.tellAll("client_list", { clients });
  }

  function lead(volunteer: Member): void {
    const now = performance.now();
    if (!mayLead(volunteer, leader, now)) {
      company.tell(volunteer, "has_leader", {});
      return;
    }
    if (leader?.member !== volunteer) leader = { member: volunteer, since: now };
    company.tellOthers(volunteer, "has_leader", {});
    announceSoon();
  }

  function endLeadership(): void {
    leader = null;
    company.tellAll("leader_step_down", {});
  }

  return {
    oscSource,
    announceSoon,
    hasLeader: () => leader !== null,
    /** Whose MIDI notes sound. A muted OSC output does not matter to them. */
    noteSource: () => speaker([...company.members]),

    enter(line: Line): Member {
      const taken = new Set([...company.members].map((member) => member.color.toLowerCase()));
      const member: Member = {
        line,
        name: `guest-${randomInt(36 ** 4)
          .toString(36)
          .padStart(4, "0")}`,
        color: guestColors.find((color) => !taken.has(color)) ?? guestColors[company.members.size % 6] ?? "",
        project: null,
        score: null,
        oscOutput: true,
        attention: null,
      };
      company.add(member);
      // Whoever is new has seen no list, even if the last one would look the same.
      lastList = "";
      announceSoon();
      return member;
    },

    leave(member: Member): void {
      company.remove(member);
      if (leader?.member === member) endLeadership();
      announceSoon();
    },

    rename({ message, from }: Arrival<"update_client_name">): void {
      from.name = message.name.trim() || from.name;
      from.color = message.color || from.color;
      announceSoon();
    },

    setOscOutput({ message, from }: Arrival<"osc_output_state">): void {
      from.oscOutput = message.enabled;
      announceSoon();
    },

    seeAnswer({ message, from }: Arrival<"sync_seen">): void {
      from.attention = afterAnswer(from.attention, message, performance.now());
    },

    /** What one page does for all passes on when that page no longer answers. */
    settle(): void {
      const now = performance.now();
      const isOut = leader && !isAwake(leader.member.attention, now);
      if (isOut && [...company.members].some(({ attention }) => isAwake(attention, now))) endLeadership();
      if (oscSource() !== announced) announceSoon();
    },

    volunteer: ({ from }: Arrival<"leader_announce">) => lead(from),

    /** Whether a heartbeat counts. One that comes while nobody leads makes its sender the leader. */
    isLeader(from: Member): boolean {
      if (!leader) lead(from);
      if (leader?.member === from) return true;
      company.tell(from, "has_leader", {});
      return false;
    },

    close(): void {
      if (timer) clearTimeout(timer);
    },
  };
}
