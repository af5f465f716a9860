import { geometry, referenceWidth } from "../../state/geometry.ts";
import { transport } from "../../state/transport.ts";

/** Score time, in ms, between the beginning and the first thing that sounds. */
const UPBEAT_MS = 100;

/** Where the playhead meets something, in world units and in any order. */
type MeetingPlaces = () => readonly number[];
const meetings: MeetingPlaces[] = [];

/** Has the score begin before what the playhead meets at these places. */
export function beginBefore(places: MeetingPlaces): void {
  meetings.push(places);
}

/**
 * Where the score begins: its first edge is flush with the window's, so that its title is seen. Where something is met
 * earlier than that, whatever the size of this window, it begins there.
 */
export function startPosition(): number {
  const width = referenceWidth();
  if (geometry.scrollReversed) return width;
  const { scoreContainer, localScale, scrollMode, playheadOffsetRatio } = geometry;
  if (!scoreContainer) return 0;
  const viewport = scrollMode === "vertical" ? scoreContainer.clientHeight : scoreContainer.clientWidth;
  const flush = (viewport * playheadOffsetRatio) / (localScale || 1);
  const first = Math.min(...meetings.flatMap((places) => places()));
  return Math.max(0, Math.min(flush, first - (UPBEAT_MS / transport.duration) * width));
}
