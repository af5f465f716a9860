/** Six random characters of "0" to "9" and "a" to "z": enough to tell copies apart. */
export function randomSuffix(random: () => number = Math.random): string {
  return Math.floor(random() * 36 ** 6)
    .toString(36)
    .padStart(6, "0");
}
