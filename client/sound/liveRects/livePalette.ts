const COLORS = [
  "#07a",
  "#c00",
  "#2a7",
  "#e80",
  "#80c",
  "#089",
  "#a60",
  "#c55",
  "#5a3",
  "#a3c",
  "#c80",
  "#369",
] as const;

let given = 0;

/** A colour for the next sound that has none of its own. */
export function nextLiveColor(): string {
  return COLORS[given++ % COLORS.length]!;
}
