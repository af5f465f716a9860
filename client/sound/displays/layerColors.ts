const LAYER_COLORS = [
  "#c00",
  "#07a",
  "#e80",
  "#2a7",
  "#80c",
  "#c55",
  "#089",
  "#a60",
  "#5a3",
  "#a3c",
  "#c80",
  "#369",
] as const;

let given = 0;

/** For a contour that has no colour of its own. */
export function nextLayerColor(): string {
  return LAYER_COLORS[given++ % LAYER_COLORS.length]!;
}
