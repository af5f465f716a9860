import type { Member } from "./company.ts";

/** Something that happens on every page, as one of them tells it. */
export interface Told {
  readonly from: Member;
  /** All pages tell events on one subject in the same order. */
  readonly subject: string;
  /** What it says. Random values differ from page to page. */
  readonly text: string;
  /** When it happened, in ms of the server's monotonic clock. */
  readonly at: number;
  /** Lets it be heard. */
  speak(): void;
}

interface Event extends Pick<Told, "subject" | "text" | "at"> {
  readonly tellers: Map<Member, () => void>;
  readonly since: number;
  /** It has been heard, or was one page's error. */
  isOver: boolean;
}

/** Pages run in step, but for a slow frame. */
const IN_STEP_MS = 150;
const MEMORY_MS = 2000;

/**
 * Lets what every page tells be heard once. The source's word goes out at once, and the others' copies wait: should
 * the source fall silent, whoever takes over has told them already. What a source that was awake never tells happened
 * only on a page that was out of step.
 */
export function speakWithOneVoice(source: () => Member | null) {
  let events: Event[] = [];

  function hear({ from, subject, text, at, speak }: Told): void {
    const copies = events.filter(
      (event) =>
        event.subject === subject && Math.abs(event.at - at) < IN_STEP_MS && !event.tellers.has(from),
    );
    const known = copies.find((event) => event.text === text) ?? copies[0];
    if (known) known.tellers.set(from, speak);
    else {
      const tellers = new Map([[from, speak]]);
      events.push({ subject, text, at, tellers, since: performance.now(), isOver: false });
    }
    settle();
  }

  /** To be called now and then: the source may have fallen silent. */
  function settle(): void {
    const now = performance.now();
    const speaker = source();
    // A page answers a word of the room when it has told all that happened before.
    const toldUntil = speaker?.attention?.answered ?? now;
    for (const event of events) {
      if (event.isOver) continue;
      const speak = speaker && event.tellers.get(speaker);
      event.isOver = speak !== undefined || toldUntil >= event.at + IN_STEP_MS;
      speak?.();
    }
    events = events.filter(({ since }) => now - since < MEMORY_MS);
  }

  return { hear, settle };
}
