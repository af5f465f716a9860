import { seededRandom, seedOf } from "../../../common/seededRandom.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { project } from "../../state/project.ts";
import { pageTurner } from "../../transport/pages/pages.ts";
import { roomNow } from "../../transport/room/roomNow.ts";

/** The room's pages turn within this time on all screens; whoever comes later joins in. */
const TURN_MS = 2000;

/**
 * A text that starts because its score or page is there. Nobody announces it, or each latecomer would start it anew
 * for everybody: all screens work out the same by themselves.
 */
export interface SharedStart {
  readonly random: () => number;
  /** When it began, in ms of this page's clock. */
  readonly from: number;
  /** This screen joins in: what follows the text has been done by the others. */
  readonly isLate: boolean;
}

export function sharedStart(uid: string, element: Element): SharedStart {
  const pages = isOnScore(element) ? null : pageTurner.current();
  const ago = pages ? Math.max(0, roomNow() - pages.timeline.beginOf(pages.turned)) : 0;
  // A score has no turn: what is drawn for it holds for a day.
  const occasion = pages ? `${pages.sched.seed} ${pages.turned}` : new Date().toISOString().slice(0, 10);
  return {
    random: seededRandom(seedOf(`${project.currentProject} ${uid} ${occasion}`)),
    from: performance.now() - ago,
    isLate: ago > TURN_MS,
  };
}
