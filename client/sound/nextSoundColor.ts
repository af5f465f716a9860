import { onProject } from "../state/projectLife.ts";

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

/** How many colours were given. That begins anew with each drawing, so that performers can speak of "the red one". */
let given = 0;
onProject("opening", () => {
  given = 0;
});

/** For the next sound, or contour of one, that has no colour of its own. */
export function nextSoundColor(): string {
  return COLORS[given++ % COLORS.length]!;
}

const taken = new WeakMap<Element, Map<string, string>>();

/** The colour of a contour over a shape, which it keeps as the shape's cues are read anew. */
export function soundColorOf(target: Element, contour = ""): string {
  const colors = taken.get(target) ?? new Map<string, string>();
  taken.set(target, colors);
  const color = colors.get(contour) ?? nextSoundColor();
  colors.set(contour, color);
  return color;
}
