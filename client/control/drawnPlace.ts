import { makeContext } from "../core/context.ts";
import { asNow } from "../core/ofItself.ts";

/**
 * Every page tells the room of the same events, each when its playhead comes to them. By where an event is drawn, the
 * room knows it again, also from a page that lags behind.
 */
const place = makeContext<number | null>(null);

/** In ms of score time; null for what nothing on the score has asked for. */
export const drawnPlace = place.get;

/** Runs what the score asks for at this place, so that all it sends bears the place. */
export const atPlace = place.during;

/** For what the present event causes so many seconds later: it counts as drawn that much further on. */
export function laterThanPlace(seconds: number, act: () => void): () => void {
  const now = drawnPlace();
  const later = now === null ? null : now + seconds * 1000;
  return asNow(() => atPlace(later, act));
}
