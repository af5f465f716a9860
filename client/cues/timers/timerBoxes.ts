import { makeListeners } from "../../core/listeners.ts";
import { drawingScope } from "../../state/project.ts";
import { isCorrection, onRelocate } from "../../transport/jumps/relocate.ts";
import { onPlayState } from "../../transport/playState.ts";
import { element } from "../../ui/element.ts";

/** Times that lie over the score, to be read from a music stand, until the music goes on elsewhere. */
const boxes = new Map<string, HTMLElement>();
const dismissals = makeListeners("[stopwatch] A time did not end with its box:");

/** Called when all of them have been taken away. */
export const onBoxesDismissed = dismissals.add;

/** The box of this name, made anew unless it is there. */
export function timerBox(name: string): HTMLElement {
  const known = boxes.get(name);
  if (known) return known;
  const box = element("div", { id: `cue-stopwatch-${name}`, title: name }, "0:00");
  boxes.set(name, box);
  let stack = document.getElementById("cue-stopwatches");
  if (!stack) {
    stack = element("div", { id: "cue-stopwatches" });
    document.body.append(stack);
  }
  stack.append(box);
  drawingScope()?.add(dismissAllStopwatchOverlays);
  return box;
}

export function removeTimerBox(name: string): void {
  boxes.get(name)?.remove();
  boxes.delete(name);
}

function dismissAllStopwatchOverlays(): void {
  for (const name of [...boxes.keys()]) removeTimerBox(name);
  dismissals.tell();
}

onPlayState((playing, cause) => {
  // Somebody has pressed Play, here or elsewhere.
  if (playing && (cause === "performer" || cause === "room")) dismissAllStopwatchOverlays();
});
onRelocate(({ cause }) => {
  if (!isCorrection(cause)) dismissAllStopwatchOverlays();
});
