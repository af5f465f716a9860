import { watchFrame } from "../../core/frame.ts";
import { isSounding } from "../../engine/sounds.ts";

/** Labels of what goes on until it is stopped, with the names of their sounds. */
const running = new Map<Element, string>();

/** Marks a label for as long as its sound is to be heard here. */
export function showRunning(label: Element, uid: string): void {
  if (!isSounding(uid)) return;
  running.set(label, uid);
  label.classList.add("is-sounding");
}

watchFrame("styles", () => {
  for (const [label, uid] of running) {
    if (isSounding(uid)) continue;
    running.delete(label);
    label.classList.remove("is-sounding");
  }
});
