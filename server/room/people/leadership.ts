import { isAwake, mostAttentive } from "./attention.ts";
import type { Company, Member } from "./company.ts";

/** Of two volunteers this close together the first leads; the second would only make it step down. */
const CONTEST_MS = 500;

export interface Leader {
  readonly member: Member;
  /** Ms of the server's monotonic clock. */
  readonly since: number;
}

export type Leadership = ReturnType<typeof shareLeadership>;

/** Who leads the animations of an ensemble, and which member speaks to outside software for all. */
export function shareLeadership(company: Company, onChanged: () => void) {
  let leader: Leader | null = null;
  let announced: Member | null = null;

  const speaker = (able: readonly Member[]) => chooseSpeaker(able, leader?.member ?? null, performance.now());
  const oscSource = () => speaker([...company.members].filter((member) => member.oscOutput));

  function lead(volunteer: Member): void {
    const now = performance.now();
    if (!mayLead(volunteer, leader, now)) {
      company.tell(volunteer, "has_leader", {});
      return;
    }
    if (leader?.member !== volunteer) leader = { member: volunteer, since: now };
    company.tellOthers(volunteer, "has_leader", {});
    onChanged();
  }

  function endLeadership(): void {
    leader = null;
    company.tellAll("leader_step_down", {});
    onChanged();
  }

  return {
    leader: () => leader?.member ?? null,
    oscSource,
    /** The member whose MIDI notes sound. A muted OSC output does not matter to them. */
    noteSource: () => speaker([...company.members]),

    volunteer: lead,

    /** Whether a heartbeat counts. One that comes while nobody leads makes its sender the leader. */
    isLeader(from: Member): boolean {
      if (!leader) lead(from);
      if (leader?.member === from) return true;
      company.tell(from, "has_leader", {});
      return false;
    },

    release(member: Member): void {
      if (leader?.member === member) endLeadership();
    },

    /** What one page does for all passes on when that page no longer answers. */
    settle(): void {
      const now = performance.now();
      const isOut = leader && !isAwake(leader.member.attention, now);
      if (isOut && [...company.members].some(({ attention }) => isAwake(attention, now))) endLeadership();
      const source = oscSource();
      if (source !== announced) onChanged();
      announced = source;
    },
  };
}

export function mayLead(volunteer: Member, leader: Leader | null, now: number): boolean {
  return !leader || leader.member === volunteer || now - leader.since >= CONTEST_MS;
}

/**
 * The one member that speaks to outside software. Every page fires every cue; one of them speaks for all: the
 * leader, if it has the score open and is awake. `able` are in the order in which they came.
 */
export function chooseSpeaker(able: readonly Member[], leader: Member | null, now: number): Member | null {
  const playing = able.filter((member) => member.project !== null);
  const candidates = mostAttentive(playing.length > 0 ? playing : able, now);
  return leader && candidates.includes(leader) ? leader : (candidates[0] ?? null);
}
