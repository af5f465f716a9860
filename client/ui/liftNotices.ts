import { watchLayout } from "../core/frame.ts";

/** The class of buttons over the score that stay in a finger's reach, whatever notices come. */
export const STAYS_CLEAR = "stays-clear";

/** Px between such a button and the notices. */
const GAP = 8;

/** Keeps notices above those buttons at the foot of the page. They stay up there until the last has gone. */
export function liftNotices(stack: HTMLElement): void {
  let lift = 0;
  const liftTo = (px: number) => () => {
    lift = px;
    stack.style.setProperty("--lift", `${px}px`);
  };
  watchLayout(() => {
    const notices = [...stack.getElementsByClassName("notice-bar")].map((bar) => bar.getBoundingClientRect());
    if (notices.length === 0) return lift > 0 ? liftTo(0) : undefined;
    const [foot, head] = [
      Math.max(...notices.map(({ bottom }) => bottom)) + lift,
      Math.min(...notices.map(({ top }) => top)) + lift,
    ];
    const covered = [...document.getElementsByClassName(STAYS_CLEAR)]
      .map((button) => button.getBoundingClientRect())
      .filter(({ width, top, bottom }) => width > 0 && top < foot && bottom > head)
      .filter(({ left, right }) => notices.some((notice) => left < notice.right && right > notice.left));
    const needed = foot + GAP - Math.min(...covered.map(({ top }) => top));
    return needed > lift + 1 && Number.isFinite(needed) ? liftTo(needed) : undefined;
  });
}
