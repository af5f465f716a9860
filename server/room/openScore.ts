import type { ScoreSpan } from "../../common/scoreTime.ts";
import type { Company, Member } from "./company.ts";
import { majority } from "./majority.ts";
import type { Arrival } from "./relay.ts";
import { freshTransport } from "./transport.ts";

/** A page that reloads is back by then; until then its project counts as open. */
const RELOAD_MS = 10_000;

interface ScoreShape extends Required<ScoreSpan> {
  /** Pixels. */
  readonly renderedWidth: number | null;
}

const unmeasured: ScoreShape = {
  scoreWidth: freshTransport.scoreWidth,
  duration: freshTransport.duration,
  reversed: false,
  renderedWidth: null,
};

export interface RoomInUse {
  /** The room plays or counts down: its project stays. */
  isBusy(): boolean;
  measure(span: Required<ScoreSpan>): void;
  /** Begins anew with a score of this length. */
  startAfresh(span: Required<ScoreSpan>): void;
}

export type OpenScore = ReturnType<typeof followOpenScores>;

/**
 * Which project the room plays, and how long its score is. Both follow what most pages have open, so that one
 * who joins, reloads or looks into another project moves nobody.
 */
export function followOpenScores(company: Company, room: RoomInUse) {
  let project: string | null = null;
  let shape = unmeasured;
  let lastLeft = Number.NEGATIVE_INFINITY;

  function settle(): void {
    const open = [...company.members].flatMap((member) => member.project ?? []);
    const wanted = majority(project, open);
    if (project === null) {
      project = wanted;
    } else if (wanted !== project && !room.isBusy()) {
      project = wanted;
      shape = unmeasured;
      room.startAfresh(shape);
    }
    const reports = [...company.members].flatMap(({ project: opened, score }) =>
      score && opened === project && score.project === project ? [score] : [],
    );
    const positive = (value: number | null | undefined) => (value && value > 0 ? [value] : []);
    shape = {
      scoreWidth: majority(
        shape.scoreWidth,
        reports.flatMap((report) => positive(report.scoreWidth)),
      ),
      duration: majority(
        shape.duration,
        reports.flatMap((report) => positive(report.duration)),
      ),
      reversed: majority(
        shape.reversed,
        reports.map((report) => report.reversed ?? false),
      ),
      renderedWidth: majority(
        shape.renderedWidth,
        reports.flatMap((report) => positive(report.renderedWidth)),
      ),
    };
    room.measure(shape);
  }

  function isAlone(member: Member): boolean {
    if (performance.now() - lastLeft < RELOAD_MS) return false;
    return [...company.members].every((other) => other === member || other.project === null);
  }

  return {
    settle,
    isAlone,
    project: () => project,
    renderedWidth: () => shape.renderedWidth,

    /** A page names the project it has open. */
    open(from: Member, opened: string): void {
      from.project = opened;
      settle();
    },

    reset({ message, from }: Arrival<"reset_project_state">): void {
      from.project = message.project;
      if (isAlone(from)) room.startAfresh(shape);
      settle();
    },

    report({ message, from }: Arrival<"score_meta">): void {
      from.project = message.project;
      from.score = message;
      settle();
    },

    left(member: Member): void {
      if (member.project !== null) lastLeft = performance.now();
      settle();
    },
  };
}
