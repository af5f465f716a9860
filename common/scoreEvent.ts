import { seedOf } from "./seededRandom.ts";

/**
 * Where the score is on its way. Somebody goes elsewhere in it: that begins a way, which bears a name. On it, the score's own
 * jumps lead from one passage to the next, and so does each change of direction. All count them by themselves. Where two have
 * counted differently, the one who is further holds; but who turns round because the room has takes the room's count.
 */
export interface Passage {
  readonly way: string;
  /** Counted from 0. */
  readonly count: number;
}

/**
 * What the score does by itself, it does on every screen, and each of them says what follows. By its name the room knows it
 * again, however late a word of it comes: on one passage, the playhead meets each cue once.
 */
export interface ScoreEvent extends Passage {
  /** What was met there, or pressed. */
  readonly cue: string;
  /** Of what comes later than that, such as what a finished cue begins in its turn. */
  readonly step?: string | undefined;
}

/** Cues that begin each other may do so for days. */
const LONGEST_STEP = 40;

/** Alike on every device. */
const shortNameOf = (text: string) => [1, 2].map((salt) => seedOf(salt + text).toString(36)).join("-");

/** Somebody goes elsewhere. Two who go to the same place together, in world units, are on one way. */
export function wayTo(x: number, before: Passage): Passage {
  return { way: shortNameOf(`${before.way} ${Math.round(x)}`), count: 0 };
}

/** What an event leads to once it is over, or at one of its stages. */
export function stepOf(event: ScoreEvent, stage: string | number = ""): ScoreEvent {
  const step = `${event.step ?? ""}>${stage}`;
  return { ...event, step: step.length > LONGEST_STEP ? shortNameOf(step) : step };
}

/** The passage of somebody who is `here`, and hears where others are on the same way. */
export const furtherOf = (here: Passage, said: Passage): Passage => (said.count > here.count ? said : here);

/**
 * Whether an event comes too late: somebody has gone elsewhere, or the playhead has met it on a passage that is over. What
 * comes later by itself leads on from wherever the score has led meanwhile.
 */
export const isOver = ({ way, count, step }: ScoreEvent, now: Passage): boolean =>
  way !== now.way || (step === undefined && count < now.count);

export const nameOfEvent = ({ way, count, cue, step }: ScoreEvent): string =>
  JSON.stringify([way, count, cue, step]);

/** Undefined where one of them bears no name. */
export function isSameEvent(one: ScoreEvent | null | undefined, other: typeof one): boolean | undefined {
  return one?.cue && other?.cue ? nameOfEvent(one) === nameOfEvent(other) : undefined;
}
