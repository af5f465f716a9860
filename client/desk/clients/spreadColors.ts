import { getPresetColors } from "../../ui/colors.ts";

export const CLIENT_COLORS: readonly string[] = getPresetColors().map(({ hex }) => hex);

/**
 * The colours of clients in order of arrival, as apart as they can be. Of two that are equal the later one takes the
 * first free one. When all are taken, a new round begins with all free again. Every page works this out for the whole
 * room, so all know at once who takes which, and what is spread already stays.
 */
export function spreadColors(colors: readonly string[]): string[] {
  const spread = [...colors];
  let round = colors.map((color, place) => ({ color: color.toLowerCase(), place }));
  while (round.length > 0) {
    const taken = new Set<string>();
    const late = round.filter(({ color }) => taken.size === taken.add(color).size);
    for (const color of CLIENT_COLORS) {
      const next = taken.has(color) ? undefined : late.shift();
      if (next) spread[next.place] = color;
    }
    round = late;
  }
  return spread;
}
