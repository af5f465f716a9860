/** Far more than any page makes, and far less than what can still be written as text. */
const MOST_LEVELS = 100;

/** Whether a value from outside is nested so little that it can be written again wherever it goes. */
export function isShallow(value: unknown, levels = MOST_LEVELS): boolean {
  if (typeof value !== "object" || value === null) return true;
  return levels > 0 && Object.values(value).every((inner) => isShallow(inner, levels - 1));
}
