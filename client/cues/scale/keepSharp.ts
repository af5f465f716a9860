import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";

/**
 * Some browsers stretch the picture that they have of a group while its size follows a hand, and keep it so. Taken out
 * of the drawing and put back before the next frame is painted, it is drawn afresh.
 */
const AFTER_CHANGE_MS = 200;
const AFTER_ZOOM_MS = 150;

const due = new WeakMap<SVGElement, Timer>();
let followed: readonly WeakRef<SVGElement>[] = [];
let zoomed: Timer | undefined;

/** To be called after each change of size; the last one counts. */
export function keepSharp(wrapper: SVGElement): void {
  if (!due.has(wrapper)) followed = [...followed, new WeakRef(wrapper)];
  callOff(due.get(wrapper));
  due.set(
    wrapper,
    runAfter(AFTER_CHANGE_MS, () => drawAfresh(wrapper)),
  );
}

function drawAfresh(wrapper: SVGElement): void {
  const { display } = wrapper.style;
  wrapper.style.display = "none";
  wrapper.getBoundingClientRect();
  wrapper.style.display = display;
}

addEventListener("resize", () => {
  callOff(zoomed);
  zoomed = runAfter(AFTER_ZOOM_MS, () => {
    followed = followed.filter((each) => each.deref()?.isConnected);
    for (const each of followed) drawAfresh(each.deref()!);
  });
});
