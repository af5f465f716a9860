import { makeListeners } from "../core/listeners.ts";
import { geometry } from "../state/geometry.ts";
import { onPlaced } from "../transport/jumps/placement.ts";

/**
 * How large the score is on this screen. What lies over it can be hundreds of notes and thousands of strokes, and
 * laying them out takes longer than a frame. So each step of a zoom only enlarges them as they are, and they are laid
 * out for their new size once it rests.
 */
const REST_MS = 150;

let scale = 1;
let resting: ReturnType<typeof setTimeout> | undefined;
const steps = makeListeners("[annotations] Something did not follow the zoom:");
const rests = makeListeners("[annotations] Something was not laid out after the zoom:");

/** Px for one world unit. */
export const scoreScale = (): number => scale;
export const onScaled = steps.add;
export const onScaleRests = rests.add;

onPlaced(() => {
  if (!geometry.localScale || geometry.localScale === scale) return;
  scale = geometry.localScale;
  steps.tell();
  clearTimeout(resting);
  resting = setTimeout(rests.tell, REST_MS);
});
