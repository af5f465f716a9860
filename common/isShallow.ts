/** Far more than any page makes. Indented for reading, deeper values would grow to many times their size. */
const MOST_LEVELS = 32;

/** Whether a value from outside is nested so little that it can be written again wherever it goes. */
export function isShallow(value: unknown, levels = MOST_LEVELS): boolean {
  if (typeof value !== "object" || value === null) return true;
  if (levels === 0) return false;
  if (Array.isArray(value)) {
    for (const member of value) if (!isShallow(member, levels - 1)) return false;
    return true;
  }
  // Ink has tens of thousands of points: a list of each one's values would cost more than all else here.
  const members = value as Readonly<Record<string, unknown>>;
  for (const name in members) if (!isShallow(members[name], levels - 1)) return false;
  return true;
}
