import type { RefusedReading } from "../../../common/messages.ts";
import type { Member } from "../people/company.ts";

/** How many lines of the log one page may cause: one that sends nonsense all the time must not fill it. */
const MOST_LINES = 20;

/** Logs what was refused at the door: an unknown type once, anything else a few times for each page. */
export function complainOnce() {
  const unknown = new Set<string>();
  const lines = new WeakMap<Member, number>();

  return (member: Member, { problem, reason }: RefusedReading): void => {
    if (problem === "unknown type" && unknown.has(reason)) return;
    const written = (lines.get(member) ?? 0) + 1;
    lines.set(member, written);
    if (written > MOST_LINES) return;
    if (problem === "unknown type") unknown.add(reason);
    const last = written === MOST_LINES ? " (no more is logged of this page)" : "";
    console.warn(`[WS] Message from ${member.name} dropped: ${reason}${last}`);
  };
}
