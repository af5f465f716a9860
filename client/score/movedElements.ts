import { makeListeners } from "../core/listeners.ts";
import { onRescaled, scoreDrawing } from "../state/geometry.ts";

export interface Move {
  readonly element: Element;
  /** It is back where the room has it. No cue fires for having been carried over the playhead by that. */
  readonly isRestored?: boolean;
  /** Its drawing has it there from now on, as if it had been opened so. */
  readonly isSaved?: boolean;
}

const moves = makeListeners<[Move]>("[score] what follows a move failed:");

export const onMoved = moves.add;

/**
 * Places in the score are measured once and kept. Code that moves, shows or hides an element, other than by an animation
 * that will bring it back, says so here: whatever stands in it is then measured again.
 */
export const tellMoved = moves.tell;

// In a drawing that waits, all music can go elsewhere while the playhead stays.
onRescaled((_, shift, drawn) => {
  const element = scoreDrawing();
  if (element && drawn !== shift) tellMoved({ element, isRestored: true, isSaved: true });
});
