import { isMet, isSameEvent as isNamedAlike, type ScoreEvent } from "../../../common/scoreEvent.ts";
import { isAwake } from "../people/attention.ts";
import type { Member } from "../people/company.ts";

/** Something that happens on every page, as one of them tells it. */
export interface Told {
  readonly from: Member;
  /** All pages tell events on one subject in the same order. */
  readonly subject: string;
  /** What the page says. Random values differ from page to page. */
  readonly text: string;
  /** When it happened, in ms of the server's monotonic clock. */
  readonly at: number;
  /** Where in the score that page was then, in ms of score time. */
  readonly elapsedTime?: number | undefined;
  /** What has begun it, on every page. */
  readonly event?: ScoreEvent | undefined;
  /** The room was elsewhere in the score then: only a source that tells it, too, lets it be heard. */
  readonly isAstray?: boolean | undefined;
  /** Lets it be heard. */
  speak(): void;
}

interface Event extends Omit<Told, "from" | "speak"> {
  readonly tellers: Map<Member, () => void>;
  readonly since: number;
  /** "stray" once its time is over and the source has not told it. */
  state: "waits" | "heard" | "stray";
}

/** The longest time, in ms, that one page may tell an event behind another. */
const MEMORY_MS = 2000;
/** A slow device that takes up a save of many cues still plays what it has met meanwhile, up to so many ms late. */
const LONGEST_STALL_MS = 10_000;
const MOST_EVENTS = 1000;
/** An event without a name happens at the same place on all pages, to within a frame. */
const SAME_PLACE_MS = 150;
/** In a very slow frame, a page may tell several things at once, which are told apart by their words. */
const SAME_WORDS_MS = 800;
/** What an awake source has not told after so many ms happened on a page out of step, unless the source has skipped it. */
const STRAY_MS = 500;

/**
 * Lets what every page tells be heard once. The source's word goes out at once, and the others' copies wait: should
 * the source fall silent, the page that takes over has told them already.
 */
export function speakWithOneVoice(source: () => Member | null) {
  let events: Event[] = [];

  function hear({ from, speak, ...told }: Told): void {
    const known = events
      .filter((event) => !event.tellers.has(from) && isSameEvent(told, event))
      .sort((a, b) => likeness(told, b) - likeness(told, a))[0];
    const event = known ?? { ...told, tellers: new Map(), since: performance.now(), state: "waits" };
    if (!known) events.push(event);
    event.tellers.set(from, speak);
    // A source that lags behind tells it late, but tells it.
    if (event.state === "stray" && from === source()) event.state = "waits";
    settle();
  }

  /** To be called now and then: the source may have fallen silent. */
  function settle(): void {
    const now = performance.now();
    const speaker = source();
    // A page answers a "sync" message after it has told all that happened before.
    const toldUntil = speaker?.attention?.answered ?? now;
    const skippedUntil = (speaker?.attention?.skippedAt ?? Number.NEGATIVE_INFINITY) + STRAY_MS;
    const isSilent = speaker !== null && !isAwake(speaker.attention, now);
    for (const event of events) {
      if (event.state !== "waits") continue;
      const isOver = toldUntil >= event.at + STRAY_MS;
      const isSkipped = isOver && event.at < skippedUntil;
      // When no page answers in time, any that tells it is heard.
      const isUnheard = isSkipped || (isSilent && now - event.since >= STRAY_MS);
      const mayStandIn = isUnheard && !event.isAstray && now - event.at < MEMORY_MS;
      const [first] = mayStandIn ? event.tellers.values() : [];
      const speak = (speaker && event.tellers.get(speaker)) ?? first;
      if (speak) {
        event.state = "heard";
        speak();
      } else if (isOver) {
        event.state = "stray";
      }
    }
    events = events.slice(-MOST_EVENTS).filter(({ since }) => now - since < LONGEST_STALL_MS);
  }

  return { hear, settle };
}

type Words = Pick<Told, "subject" | "text" | "at" | "elapsedTime" | "event">;

function isSameEvent(told: Words, event: Words): boolean {
  if (told.subject !== event.subject) return false;
  if (isSaidAlike(told, event)) return true;
  if (Math.abs(told.at - event.at) >= MEMORY_MS) return false;
  const isNear = distance(told, event) < (told.text === event.text ? SAME_WORDS_MS : SAME_PLACE_MS);
  return isNamedAlike(told.event, event.event) ?? isNear;
}

/**
 * Whether the playhead has met the same, however late. A shape without an id is called by its cue, and a busy screen may
 * have yet to take up the save in which that was changed.
 */
function isSaidAlike(told: Words, event: Words): boolean {
  const [one, other] = [told.event, event.event];
  if (!one || !other || !isMet(one) || !isMet(other)) return false;
  const isSamePassage = one.way === other.way && one.count === other.count;
  return isSamePassage && told.text === event.text && Math.abs(one.place! - other.place!) < SAME_PLACE_MS;
}

/** Says which of two events is more likely meant: the one with the same words, then the nearest. */
function likeness(told: Words, event: Words): number {
  return (told.text === event.text ? MEMORY_MS : 0) - distance(told, event);
}

/** How far two events are apart, in ms of score time, or of the clock for clients that do not say where they were. */
function distance(a: Words, b: Words): number {
  const isPlaced = a.elapsedTime !== undefined && b.elapsedTime !== undefined;
  return Math.abs(isPlaced ? a.elapsedTime - b.elapsedTime : a.at - b.at);
}
