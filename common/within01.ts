export function within01(value: number): number {
  return Math.min(Math.max(value, 0), 1);
}
