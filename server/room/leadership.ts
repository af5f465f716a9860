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
 * leader, unless it looks into another score than the room plays. `able` are in order of connection.
 */
export function chooseSpeaker(
  able: readonly Member[],
  leader: Member | null,
  project: string | null,
): Member | null {
  const playing = able.find((member) => member.project !== null && member.project === project);
  const isAway = leader?.project != null && leader.project !== project;
  if (leader && able.includes(leader) && !(isAway && playing)) return leader;
  return playing ?? able.find((member) => member.project !== null) ?? able[0] ?? null;
}
