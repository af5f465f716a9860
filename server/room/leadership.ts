import type { Member } from "./company.ts";

/** Of two volunteers this close together the first leads; the second would only make it step down. */
const CONTEST_MS = 500;

export interface Leader {
  readonly member: Member;
  /** Ms of the server's monotonic clock. */
  readonly since: number;
}

export function mayLead(volunteer: Member, leader: Leader | null, now: number): boolean {
  return !leader || leader.member === volunteer || now - leader.since >= CONTEST_MS;
}

/**
 * The one member whose OSC reaches outside software. Every page fires every cue; one of them speaks for all.
 * `members` are in order of connection.
 */
export function chooseOscSource(members: Iterable<Member>, leader: Member | null): Member | null {
  if (leader?.oscOutput) return leader;
  const speaking = [...members].filter((member) => member.oscOutput);
  return speaking.find((member) => member.project !== null) ?? speaking[0] ?? null;
}
