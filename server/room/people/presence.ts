import { randomInt } from "node:crypto";
import type { MessageFields } from "../../../common/messages.ts";
import { afterAnswer } from "./attention.ts";
import type { Arrival, Company, Line, Member } from "./company.ts";

/** Changes this close together go out as one list. */
const JOIN_MS = 50;

const guestColors = ["#ff9999", "#99c2ff", "#99e699", "#ffeb99", "#d9b3ff", "#ffcc99"] as const;

export type Presence = ReturnType<typeof keepPresence>;

/** Who leads, and who speaks to outside software, in one project. */
export interface Roles {
  readonly leaders: ReadonlySet<Member | null>;
  readonly oscSources: ReadonlySet<Member | null>;
}

/** Who is here, and who does what for the others; everybody is told when it changes. */
export function keepPresence(company: Company, roles: () => Roles) {
  let timer: NodeJS.Timeout | null = null;
  let lastList = "";

  function announceSoon(): void {
    timer ??= setTimeout(announce, JOIN_MS);
  }

  function announce(): void {
    timer = null;
    const { leaders, oscSources } = roles();
    const clients: MessageFields<"client_list">["clients"] = [...company.members].map((member) => ({
      name: member.name,
      color: member.color,
      leader: leaders.has(member),
      oscSource: oscSources.has(member),
      oscOutput: member.oscOutput,
    }));
    const list = JSON.stringify(clients);
    if (list === lastList) return;
    lastList = list;
    company.tellAll("client_list", { clients });
  }

  return {
    announceSoon,

    enter(line: Line): Member {
      const taken = new Set([...company.members].map((member) => member.color.toLowerCase()));
      const member: Member = {
        line,
        name: `guest-${randomInt(36 ** 4)
          .toString(36)
          .padStart(4, "0")}`,
        color: guestColors.find((color) => !taken.has(color)) ?? guestColors[company.members.size % 6] ?? "",
        project: null,
        beside: null,
        isAtStartScreen: false,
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

    close(): void {
      if (timer) clearTimeout(timer);
    },
  };
}
