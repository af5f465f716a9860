import { publishFields } from "../core/pageGlobals.ts";

export interface RehearsalMark {
  /** World position at which the playhead meets the mark. */
  readonly x: number;
}

export interface RehearsalMarks {
  /** By name. */
  rehearsalMarks: Readonly<Record<string, RehearsalMark>>;
  /** The names, by position. */
  sortedMarks: readonly string[];
}

/** The places of the open score that musicians call by name. */
export const marks: RehearsalMarks = { rehearsalMarks: {}, sortedMarks: [] };

publishFields(marks, "rehearsalMarks", "sortedMarks");
