/**
 * What most votes name. On a tie the present value stays, else the first one named; without votes nothing
 * changes. One page that measures its score differently moves nobody.
 */
export function majority<T>(present: T, votes: readonly T[]): T {
  const counts = new Map<T, number>();
  for (const vote of votes) counts.set(vote, (counts.get(vote) ?? 0) + 1);
  const most = Math.max(...counts.values());
  if (counts.size === 0 || counts.get(present) === most) return present;
  return [...counts].find(([, count]) => count === most)?.[0] ?? present;
}
