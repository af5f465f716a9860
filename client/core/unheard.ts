import { onConnect, onMessage, send } from "./room.ts";

/** The room was asked what it has heard, and has yet to answer. */
let isAsked = false;

/** Asks what the room has heard. It answers in order: by then it has heard all that was said before. */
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
  /** When each was sent on the present line, and when it was meant, in ms of the server's clock. */
  const words = new Map<Told, { readonly sentAt: number | null; readonly at: number | undefined }>();
  onMessage("sync", () => {
    if ([...words.values()].some(({ sentAt }) => sentAt !== null)) askRoom();
  });
  onMessage("heard", ({ said }) => {
    for (const [told, { sentAt }] of words) if (sentAt !== null && sentAt < said) words.delete(told);
  });
  onConnect(() => {
    for (const [told, { at }] of words) words.set(told, { sentAt: null, at });
  });
  return {
    /** `isSent` is what `send` has answered. */
    add: (told: Told, isSent: boolean, at?: number | null) =>
      void words.set(told, { sentAt: isSent ? performance.now() : null, at: at ?? undefined }),
    has: (told: Told) => words.has(told),
    /**
     * Another page has moved the same. Of two hands the later one counts on all screens: false where that is this page's. The
     * room drops what comes to it too late, so only what it has yet to hear can be later.
     */
    givesWay(told: Told, at: number | null | undefined): boolean {
      if ((at ?? Number.POSITIVE_INFINITY) < (words.get(told)?.at ?? 0)) return false;
      words.delete(told);
      return true;
    },
    /** The room has other news of it, or need not hear of it any more. */
    drop: (told: Told) => void words.delete(told),
    clear: () => words.clear(),
    all: (): readonly Told[] => [...words.keys()],
  };
}
