import { serverClock } from "../../core/serverClock.ts";
import { scoreTimeOf } from "../../engine/meetingTime.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { transport } from "../../state/transport.ts";
import { isOwnPageView, pageTurner } from "../../transport/pages/pages.ts";
import { roomReaches } from "../../transport/room/roomClock.ts";
import { roomNow, roomTimeOf } from "../../transport/room/roomNow.ts";

export interface Origin {
  /** Ms of the room's clock. */
  readonly at: number;
  /** What it was worked out from. */
  readonly source: string;
}

/**
 * The instant of a metronome's first beat. Every page works out the same one by itself: when the room plays over the
 * cue's place, when its page was turned, or else a bar line of the room's own clock.
 */
export function findOrigin(element: Element | null, barMs: number): Origin {
  const isOnPage = element !== null && !isOnScore(element);
  const pages = isOnPage && !isOwnPageView() ? pageTurner.current() : null;
  if (pages && !pages.local) return { at: pages.timeline.beginOf(pages.turned), source: "turn of the page" };

  const now = performance.now();
  const here = (instant: number, source: string) => ({ at: roomTimeOf(instant), source });
  const scoreMs = element && !isOnPage ? scoreTimeOf(element) : undefined;
  if (scoreMs !== undefined && transport.isPlaying) {
    const reached = roomReaches(scoreMs);
    if (reached !== null) return here(reached, "server transport clock");
    const speed = Math.abs(transport.speedMultiplier) || 1;
    return here(now - (transport.elapsedTime - scoreMs) / speed, "local playhead");
  }
  if (serverClock.isReady()) return { at: Math.floor(roomNow() / barMs) * barMs, source: "server clock" };
  return here(now + FREE_START_MS, "local trigger moment (free-running)");
}

const FREE_START_MS = 20;
