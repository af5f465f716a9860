/**
 * Every page tells the room of the same events, each when its playhead comes to them. By where an event is drawn, the
 * room knows it again, also from a page that lags behind.
 */
let place: number | null = null;

/** In ms of score time; null for what nothing on the score has asked for. */
export const drawnPlace = (): number | null => place;

/** Does what the score asks for at this place. */
export function atPlace<T>(scoreMs: number | null, act: () => T): T {
  const before = place;
  place = scoreMs;
  try {
    return act();
  } finally {
    place = before;
  }
}

/** What follows so many seconds later from the present event has a place behind it. */
export function laterThanPlace(seconds: number, act: () => void): () => void {
  const later = place === null ? null : place + seconds * 1000;
  return () => atPlace(later, act);
}
