import type { Message } from "../../../common/messages.ts";
import { NO_PROJECT } from "../../../common/projectName.ts";
import type { ScoreSpan } from "../../../common/scoreTime.ts";
import type { Arrival, Company, Member } from "../people/company.ts";
import { majority } from "./majority.ts";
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
  /** A page changed its project. */
  onOpened(): void;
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
  /** The last page that had the room's project open has gone on to another, so the room plays for nobody. */
  let isDeserted = false;

  function settle(): void {
    const members = [...company.members];
    const wanted = majority(
      project,
      members.flatMap((member) => member.project ?? []),
    );
    if (project === null) {
      project = wanted;
    } else if (wanted !== project && (isDeserted || !room.isBusy())) {
      project = wanted;
      shape = unmeasured;
      room.startAfresh(shape);
    }
    isDeserted = false;
    const isOpen = (member: Member) => member.project === project && member.score?.project === project;
    shape = agreedShape(
      shape,
      members.filter(isOpen).flatMap((member) => member.score ?? []),
    );
    room.measure(shape);
  }

  /** A page names the project it has open. */
  function open(from: Member, opened: string): void {
    if (from.project === opened || opened === NO_PROJECT) return;
    const before = from.project;
    from.project = opened;
    noteLeaving(before);
    room.onOpened();
  }

  /** Pages that have lost their line come back to it: only a choice deserts a project. */
  function noteLeaving(before: string | null): void {
    if (before === null || before !== project) return;
    isDeserted = ![...company.members].some((member) => member.project === project);
  }

  function isAlone(member: Member): boolean {
    if (performance.now() - lastLeft < RELOAD_MS) return false;
    return [...company.members].every((other) => other === member || other.project === null);
  }

  return {
    settle,
    isAlone,
    hasOtherProject: (member: Member) => member.project !== null && member.project !== project,
    project: () => project,
    renderedWidth: () => shape.renderedWidth,

    ask(from: Member, opened: string): void {
      open(from, opened);
      settle();
    },

    reset({ message, from }: Arrival<"reset_project_state">): void {
      open(from, message.project);
      // Who follows a link comes with a new connection.
      if (message.after !== undefined) noteLeaving(message.after);
      if (isAlone(from)) room.startAfresh(shape);
      settle();
    },

    report({ message, from }: Arrival<"score_meta">): void {
      open(from, message.project);
      from.score = message;
      settle();
    },

    left(member: Member): void {
      if (member.project !== null) lastLeft = performance.now();
      settle();
    },
  };
}

/** Each measure as most pages report it. A length of 0 comes from a score that is not drawn yet. */
function agreedShape(present: ScoreShape, reports: readonly Message<"score_meta">[]): ScoreShape {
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
