import { watchFrame } from "../core/frame.ts";
import type { Scope } from "../core/scope.ts";
import { geometry } from "../state/geometry.ts";
import { lookAside, lookingAside, placedAlong } from "../transport/jumps/placement.ts";
import { onSlide, slide } from "../transport/jumps/slide.ts";
import { type BeginDrag, type DragGesture, followDrag, type PointerPlace } from "../ui/drag.ts";

/** Px from an end of the window in which the screen looks further, and px a second at the very end. */
const EDGE = 80;
const FASTEST = 1080;
const WAY_BACK_MS = 250;

let isOnWayBack = false;

/**
 * Follows a drag of something that lies on the score. It stays under the pointer while the score plays on. Near an end
 * of the window, this screen shows what lies beyond, and comes back to the playhead once the hand lets go: the room is
 * nowhere else for that.
 */
export function dragOverScore(press: PointerEvent, scope: Scope, begin: BeginDrag): void {
  followDrag(press, scope, (place) => carry(place, begin(place)));
}

function carry(press: PointerPlace, gesture: DragGesture): DragGesture {
  let pointer = press;
  let along = placedAlong();
  const leave = watchFrame("styles", ({ dt }) => {
    lookFurther(pullAt(press, pointer) * FASTEST * dt);
    if (placedAlong() === along) return;
    along = placedAlong();
    gesture.move(pointer);
  });
  return {
    move(next) {
      pointer = next;
      gesture.move(next);
    },
    end(isCancelled) {
      leave();
      gesture.end(isCancelled);
      if (lookingAside() === 0) return;
      isOnWayBack = true;
      slide(() => lookAside(0), WAY_BACK_MS);
      isOnWayBack = false;
    },
  };
}

/** How strongly the end of the window pulls a drag, from -1 to 1. What was taken near it is moved away in peace. */
function pullAt(press: PointerPlace, pointer: PointerPlace): number {
  const isDown = geometry.scrollMode === "vertical";
  const [from, at, end] = isDown
    ? [press.clientY, pointer.clientY, innerHeight]
    : [press.clientX, pointer.clientX, innerWidth];
  if (at < from) return -Math.max(0, 1 - Math.max(0, at) / EDGE);
  return at > from ? Math.max(0, 1 - Math.max(0, end - at) / EDGE) : 0;
}

function lookFurther(px: number): void {
  if (px === 0) return;
  const [by, along] = [lookingAside(), placedAlong()];
  lookAside(by + px / (geometry.localScale || 1));
  // The score has no more to show there.
  if (placedAlong() === along) lookAside(by);
}

/** The playhead's line goes with the score. */
onSlide((px, slideIn) => {
  if (!isOnWayBack) return;
  const [x, y] = geometry.scrollMode === "vertical" ? [0, px] : [px, 0];
  for (const line of document.querySelectorAll("#playhead, #playzone")) slideIn(line, x, y);
});
