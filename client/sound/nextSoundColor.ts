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

/** For the next sound, or contour of one, that has no colour of its own. */
export function nextSoundColor(): string {
  return COLORS[given++ % COLORS.length]!;
}
