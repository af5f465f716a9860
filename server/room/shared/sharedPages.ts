import type { Message, MessageFields } from "../../../common/messages.ts";
import { isSameEvent } from "../../../common/scoreEvent.ts";
import type { Arrival, Company, Member } from "../people/company.ts";

type Schedule = Message<"view_nav">["sched"];
type Page = NonNullable<MessageFields<"room_pages">["page"]>;

interface RoomPages {
  /** The cue's pages, with the schedule that counts; null once the room has left its pages. */
  readonly page: Page | null;
  readonly skips: Page[];
  /** The last page has had its time, and stays until somebody leaves it. */
  readonly isOver: boolean;
}

/** What leads to another place of the score; all else names a page. */
const WITHIN_SCORE: ReadonlySet<unknown> = new Set(["scroll", "scrollPaused", "jump"]);

/** More come from no performer. */
const MOST_SKIPS = 1000;

export type SharedPages = ReturnType<typeof sharePages>;

/**
 * Remembers which pages an ensemble shows, by which schedule, and what was skipped. Devices that come later or were away
 * ask for it, and whoever opens the same pages by a later schedule falls in with the others.
 */
export function sharePages(company: Company, project: string | null) {
  let pages: RoomPages | null = null;

  function show(page: Page | null): void {
    pages = { page, skips: [], isOver: false };
  }

  function answer(member: Member): void {
    if (project === null) return;
    const { page, skips } = pages ?? {};
    company.tell(member, "room_pages", { project, at: performance.now(), page, skips });
  }

  return {
    answer,

    /** Whoever asks next says what is shown. */
    forget(): void {
      pages = null;
    },

    /**
     * The room has gone elsewhere in the score, and every page does so by itself. Pages that somebody has opened before
     * that, and of which the room hears only now, come too late.
     */
    leave: () => show(null),

    /**
     * Takes note of a change of view. Answers whether the others have to hear it. `isOld`: it has been said already, or
     * somebody has gone elsewhere in the score since.
     */
    hear({ message, from }: Arrival<"view_nav">, isOld: boolean): boolean {
      const { kind, action, sched, stood } = message;
      // A window that only goes with the others shows no pages.
      if (from.project === null) return true;
      const known = pages;
      const isOfThese = known !== null && (!sched || isSame(sched, known.page?.sched));
      switch (kind) {
        case "page":
          if (isLate(message, known, isOld)) {
            answer(from);
            return false;
          }
          show(message);
          break;
        case "skip":
          if (isOfThese && known.skips.length < MOST_SKIPS) {
            const { turn, at } = message;
            known.skips.push({ kind, turn, at, sched: sched && { seed: sched.seed, at: sched.at } });
          }
          break;
        case "over":
          if (isOfThese) pages = { ...known, isOver: true };
          return false;
        case "return":
          if (isOld) return false;
          show(null);
          break;
        case "nav":
          if (isOld) return false;
          if (WITHIN_SCORE.has(action)) show(null);
          else show({ kind: "page", pattern: { type: "Literal", value: action }, stood });
      }
      return true;
    },
  };
}

/** Whether the room shows these pages by an earlier schedule, or has left them since. */
function isLate(opened: Page, known: RoomPages | null, isOld: boolean): boolean {
  const page = known?.isOver ? null : known?.page;
  const isShown = page && (isSameEvent(page.event, opened.event) ?? keyOf(page) === keyOf(opened));
  return isShown ? !isEarlier(opened.sched, page.sched) : isOld;
}

function keyOf({ pattern, onCompletion }: Page): string {
  return JSON.stringify([pattern ?? null, onCompletion ?? null]);
}

function isEarlier(a: Schedule, b: Schedule): boolean {
  return Boolean(a && b && (a.at < b.at || (a.at === b.at && a.seed < b.seed)));
}

function isSame(a: Schedule, b: Schedule): boolean {
  return a?.at === b?.at && a?.seed === b?.seed;
}
