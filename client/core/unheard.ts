import { onConnect, onMessage, send } from "./room.ts";

/** The room was asked what it has heard, and has yet to answer. */
let isAsked = false;

/** It hears everything in its order: once it answers, it has heard what was said before the question. */
function askRoom(): void {
  if (!isAsked) isAsked = send("heard_request", { said: performance.now() });
}

onMessage("heard", () => {
  isAsked = false;
});
onConnect(() => {
  isAsked = false;
});

/**
 * What this page has told the room, until the room has surely heard of it: what is sent on a line that has died goes
 * nowhere, and on one that hangs it waits, and nobody says so. On the next line, whatever is still here has to be told
 * again.
 */
export function keepUnheard<Told>() {
  /** When each was sent on the present line. */
  const sentAt = new Map<Told, number | null>();
  onMessage("sync", () => {
    if ([...sentAt.values()].some((at) => at !== null)) askRoom();
  });
  onMessage("heard", ({ said }) => {
    for (const [told, at] of sentAt) if (at !== null && at < said) sentAt.delete(told);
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
