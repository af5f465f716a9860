/** Numbers are the same up to this: places that have gone with their music by other steps are rounded otherwise. */
const ROUNDING = 1e-6;

/** Whether two values of a JSON file say the same. Ends at the first difference: lists of ink are long. */
export function isSameValue(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (typeof one === "number" && typeof other === "number") return Math.abs(one - other) < ROUNDING;
  if (typeof one !== "object" || typeof other !== "object" || !one || !other) return false;
  if (Array.isArray(one) !== Array.isArray(other)) return false;
  const members = Object.entries(one);
  const others = new Map(Object.entries(other));
  return (
    members.length === others.size &&
    members.every(([name, value]) => others.has(name) && isSameValue(value, others.get(name)))
  );
}
