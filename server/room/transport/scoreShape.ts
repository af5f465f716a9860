import { sameShapes } from "../../../common/drawnScore.ts";
import type { Message } from "../../../common/messages.ts";
import type { ScoreSpan } from "../../../common/scoreTime.ts";
import { majority } from "./majority.ts";
import { freshTransport } from "./transport.ts";

export interface ScoreShape extends Required<ScoreSpan> {
  /** Pixels. */
  readonly renderedWidth: number | null;
  /** The drawing that is as long as `scoreWidth`. */
  readonly drawn: NonNullable<Message<"score_meta">["drawn"]> | null;
}

export const unmeasured: ScoreShape = {
  scoreWidth: freshTransport.scoreWidth,
  duration: freshTransport.duration,
  reversed: false,
  renderedWidth: null,
  drawn: null,
};

type Report = Message<"score_meta">;

/** What a page reports, with the last save's length: a page that shows an earlier one lays that around its shapes. */
function asLastSaved(report: Report, reports: readonly Report[]): Report {
  const savedAt = ({ drawn }: Report) => drawn?.saved ?? 0;
  const saves = reports.filter(({ drawn }) => drawn && drawn.file === report.drawn?.file);
  const { scoreWidth, drawn } = saves.reduce(
    (last, save) => (savedAt(save) > savedAt(last) ? save : last),
    report,
  );
  return { ...report, scoreWidth, drawn };
}

/** Each measure as most pages report it. A length of 0 comes from a score that is not drawn yet. */
export function agreedShape(present: ScoreShape, told: readonly Report[]): ScoreShape {
  const reports = told.map((report) => asLastSaved(report, told));
  const agree = <T extends number | null>(now: T, measures: readonly (number | null | undefined)[]) =>
    majority<number | T>(
      now,
      measures.flatMap((measure) => (measure && measure > 0 ? [measure] : [])),
    );
  const scoreWidth = agree(
    present.scoreWidth,
    reports.map((report) => report.scoreWidth),
  );
  const drawings = reports.flatMap((report) => (report.scoreWidth === scoreWidth && report.drawn) || []);
  return {
    scoreWidth,
    // Where several parts are as long, the one that was followed until now counts.
    drawn:
      drawings.find(({ file }) => file === present.drawn?.file) ??
      drawings[0] ??
      (scoreWidth === present.scoreWidth ? present.drawn : null),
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

/**
 * Where a place of the score is after it was measured anew, in world units; null where the score runs in the other direction
 * now, and only its share of the length counts.
 */
export function placeAfter(x: number, before: ScoreShape, now: ScoreShape): number | null {
  return before.reversed === now.reversed ? sameShapes(x, before, now) : null;
}
