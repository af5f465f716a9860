/** A sound that lasts as long as the playhead stays in its region. */
export interface RegionVisit {
  hasBeenInside: boolean;
}

/**
 * Whether the playhead has been in the region and left it, by a jump or not. `isInside` is null for a region that is not
 * on the score just now.
 */
export function hasLeftRegion(visit: RegionVisit, isInside: boolean | null): boolean {
  if (isInside) visit.hasBeenInside = true;
  return visit.hasBeenInside && isInside === false;
}
