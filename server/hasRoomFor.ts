/** More than any score has. All of it goes to everybody who joins, and whoever connects can add to it. */
const MOST_KEPT = 10_000;

export function hasRoomFor(kept: ReadonlyMap<string, unknown>, key: string, most = MOST_KEPT): boolean {
  return kept.size < most || kept.has(key);
}
