import type { Message } from "../../../common/messages.ts";
import type { ScoreSpan } from "../../../common/scoreTime.ts";
import { majority } from "./majority.ts";
import { freshTransport } from "./transport.ts";

export interface ScoreShape extends Required<ScoreSpan> {
  /** Pixels. */
  readonly renderedWidth: number | null;
}

export const unmeasured: ScoreShape = {
  scoreWidth: freshTransport.scoreWidth,
  duration: freshTransport.duration,
  reversed: false,
  renderedWidth: null,
};

/** Each measure as most pages report it. A length of 0 comes from a score that is not drawn yet. */
export function agreedShape(present: ScoreShape, reports: readonly Message<"score_meta">[]): ScoreShape {
  const agree = <T extends number | null>(now: T, measures: readonly (number | null | undefined)[]) =>
    majority<number | T>(
      now,
      measures.flatMap((measure) => (measure && measure > 0 ? [measure] : [])),
    );
  return {
    scoreWidth: agree(
      present.scoreWidth,
      reports.map((report) => report.scoreWidth),
    ),
    duration: agree(
      present.duration,
      reports.map((report) => report.duration),
    ),
    renderedWidth: agree(
      present.renderedWidth,
      reports.map((report) => report.renderedWidth),
    ),
    reversed: majority(
      present.reversed,
      reports.map((report) => report.reversed ?? false),
    ),
  };
}
