import { announce } from "../../../core/windowEvents.ts";
import { takeInHand } from "../../../presets/hands.ts";
import { screenMatrix } from "../../../score/svgCoords.ts";
import { type DragGesture, hasTravelled, type PointerPlace, watchHold } from "../../../ui/drag.ts";
import { type Fader, nearestOwn, onFader } from "./fader.ts";
import { askForValue } from "./valueEntry.ts";

/** A tap that follows another within this time opens the entry of a value. */
const DOUBLE_MS = 300;

/** Lets a finger move a fader along its path, and a double tap type where it goes. */
onFader((fader) => {
  const { hit } = fader.label;
  let isHeld = false;
  let lastTap = Number.NEGATIVE_INFINITY;

  function take(press: PointerEvent): DragGesture | null {
    if (isHeld) return null;
    const now = performance.now();
    if (now - lastTap < DOUBLE_MS) {
      lastTap = Number.NEGATIVE_INFINITY;
      askForValue(fader, hit.getBoundingClientRect());
      return null;
    }
    const letGo = takeInHand({ kind: "o2p", uid: fader.uid });
    if (!letGo) return null;
    lastTap = now;
    isHeld = true;
    tellDrag(fader, "velmora-drag-start");
    announce("velmora:o2p-touch-start");
    pull(fader, press);
    return {
      move(finger) {
        // Whoever plays it quickly does not want to type.
        if (hasTravelled(press, finger)) lastTap = Number.NEGATIVE_INFINITY;
        pull(fader, finger);
      },
      end() {
        isHeld = false;
        letGo();
        tellDrag(fader, "velmora-drag-end");
      },
    };
  }

  watchHold(hit, fader.scope, take);
});

/** Keeps the fader under the finger, as far as its own part of the path reaches. */
function pull(fader: Fader, { clientX, clientY }: PointerPlace): void {
  const { path, table } = fader.traveller;
  // Looked up each time: the score may scroll on, be zoomed or turned under the hand.
  const matrix = screenMatrix(path);
  if (!matrix) return;
  const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(matrix.inverse());
  fader.moveTo(nearestOwn(fader, table.nearest(x, y)));
}

function tellDrag({ element, uid }: Fader, type: string): void {
  element.dispatchEvent(new CustomEvent(type, { bubbles: true, detail: { uid, kind: "o2p" } }));
}
