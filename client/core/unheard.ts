import { onConnect, onMessage } from "./room.ts";

/** A room that speaks this long after it was told something, on the same line, has heard of it. */
const HEARD_MS = 1000;

/**
 * What this page has told the room, until the room has surely heard of it: what is sent on a line that has died goes
 * nowhere, and nobody says so. On the next line, whatever is still here has to be told again.
 */
export function keepUnheard<Told>() {
  /** When each was sent on the present line. */
  const sentAt = new Map<Told, number | null>();
  onMessage("sync", () => {
    const heard = performance.now() - HEARD_MS;
    for (const [told, at] of sentAt) if (at !== null && at < heard) sentAt.delete(told);
  });
  onConnect(() => {
    for (const told of sentAt.keys()) sentAt.set(told, null);
  });
  return {
    /** `isSent` is what `send` has answered. */
    add: (told: Told, isSent: boolean) => void sentAt.set(told, isSent ? performance.now() : null),
    has: (told: Told) => sentAt.has(told),
    /** The room has other news of it, or need not hear of it any more. */
    drop: (told: Told) => void sentAt.delete(told),
    clear: () => sentAt.clear(),
    all: (): readonly Told[] => [...sentAt.keys()],
  };
}
