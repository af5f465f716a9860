/** Hands count as at work for so long after the last press: who plays a pad or draws lifts them in between. */
const RESTS_MS = 500;

const pressed = new Set<number>();
let releasedAt = Number.NEGATIVE_INFINITY;

/** Whether something on the page is being pressed, dragged or drawn, or was a moment ago. */
export const areHandsAtWork = (): boolean => pressed.size > 0 || performance.now() - releasedAt < RESTS_MS;

/** Notes which pointers are down. A press may end where no page hears of it: the next move of that pointer tells. */
function follow({ type, buttons, pointerId }: PointerEvent): void {
  if (buttons > 0 && type !== "pointercancel") pressed.add(pointerId);
  else if (pressed.delete(pointerId)) releasedAt = performance.now();
}

for (const type of ["pointerdown", "pointermove", "pointerup", "pointercancel"] as const)
  addEventListener(type, follow, { capture: true, passive: true });
