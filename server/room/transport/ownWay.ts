import { randomSuffix } from "../../../common/randomSuffix.ts";
import { furtherOf, isOver, nameOfEvent, type Passage, type ScoreEvent } from "../../../common/scoreEvent.ts";
import { shortened } from "./copies.ts";

/** What a message says of where its sender was. Clients that are no pages say nothing. */
export interface Told {
  readonly passage?: Passage | undefined;
  readonly event?: ScoreEvent | undefined;
}

/** The score goes on for days, and no device comes later than so many events. */
const MOST_SAID = 1000;

const nameFor = (what: string, event: ScoreEvent) => shortened(`${what} ${nameOfEvent(event)}`);

/** Which way the room goes through the score, and what that has said on it by itself. */
export function followWay() {
  let passage: Passage = { way: randomSuffix(), count: 0 };
  /** The oldest first. */
  let said = new Set<string>();

  return {
    passage: () => passage,

    /** Somebody has gone elsewhere since the sender was there. */
    isLeft: ({ passage: told }: Told): boolean => told !== undefined && told.way !== passage.way,

    /** Nobody has said it in time. */
    isOver: (what: string, event: ScoreEvent): boolean =>
      isOver(event, passage) && !said.has(nameFor(what, event)),

    /** Every page says it, each when it comes to it: the first word in time counts, however late the others come. */
    isFirst(what: string, event: ScoreEvent): boolean {
      const name = nameFor(what, event);
      if (said.has(name) || isOver(event, passage)) return false;
      said.add(name);
      for (const oldest of said) {
        if (said.size <= MOST_SAID) break;
        said.delete(oldest);
      }
      return true;
    },

    /** The score has led on by itself, or turned round. The sender is on the passage that begins there. */
    leadOn(told: Passage | undefined): void {
      passage = { ...passage, count: passage.count + 1 };
      if (told?.way === passage.way) passage = furtherOf(passage, told);
    },

    /** Somebody has gone elsewhere. */
    begin(next: Passage = { way: randomSuffix(), count: 0 }): void {
      if (next.way !== passage.way) said = new Set();
      passage = { way: next.way, count: next.count };
    },
  };
}
