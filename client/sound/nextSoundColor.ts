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

/** Counted anew with each drawing, so that performers can speak of "the red one". */
let given = 0;
onProject("opening", () => {
  given = 0;
});

/** For the next sound, or contour of one, that has no colour of its own. */
export function nextSoundColor(): string {
  return COLORS[given++ % COLORS.length]!;
}
