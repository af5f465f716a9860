import { mostAttentive } from "./attention.ts";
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
 * The one member that speaks to outside software. Every page fires every cue; one of them speaks for all: the
 * leader, if it plays the room's score and is awake. `able` are in order of connection.
 */
export function chooseSpeaker(
  able: readonly Member[],
  leader: Member | null,
  project: string | null,
  now: number,
): Member | null {
  const playing = able.filter((member) => member.project !== null && member.project === project);
  const candidates = mostAttentive(playing.length > 0 ? playing : able, now);
  if (leader && candidates.includes(leader)) return leader;
  return candidates.find((member) => member.project !== null) ?? candidates[0] ?? null;
}
