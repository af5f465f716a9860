/*
 * Follows a drag over empty places with a frame between the press and the pointer, and at its end
 * hands what lies under the frame to the selection. The frame and the bodies it is held against
 * are both measured in pixels of the window, so no world units come into it.
 */
import { makeScope } from "../../core/scope.ts";
import { drawingScope } from "../../state/project.ts";
import { type DragGesture, followDrag, type PointerPlace } from "../../ui/drag.ts";
import { element } from "../../ui/element.ts";
import { isEmptyPlace } from "../creating.ts";
import { select, selection } from "../selection.ts";
import { audioObjects } from "./audioObjects.ts";
import { liveObjects } from "./drawObjects.ts";

/** In the edit mode, a drag over empty places chooses the objects that it touches, and a click there chooses nothing. */
export function initMarquee(): void {
  const container = document.getElementById("scoreContainer");
  container?.addEventListener("pointerdown", (press) => {
    if (press.button !== 0 || !isEmptyPlace(press.target)) return;
    followDrag(press, (drawingScope() ?? makeScope()).child(), (from) => drawFrame(from, press.shiftKey));
  });
  container?.addEventListener("click", ({ target }) => {
    if (isEmptyPlace(target)) select();
  });
}

function drawFrame(from: PointerPlace, isAdding: boolean): DragGesture {
  const frame = element("div", { class: "vlm-audio-marquee" });
  document.body.append(frame);
  // Until the first move the area is empty and lies at 0, 0.
  let area = new DOMRect();
  return {
    move({ clientX, clientY }) {
      // The hand may go to any side of the press: from 300 to 120 gives a left edge of 120 and a
      // width of 180.
      const [x, y] = [Math.min(from.clientX, clientX), Math.min(from.clientY, clientY)];
      area = new DOMRect(x, y, Math.abs(clientX - from.clientX), Math.abs(clientY - from.clientY));
      Object.assign(frame.style, {
        left: `${x}px`,
        top: `${y}px`,
        width: `${area.width}px`,
        height: `${area.height}px`,
      });
    },
    end(isCancelled) {
      frame.remove();
      if (isCancelled) return;
      const touched = [...liveObjects()].filter(({ body }) => touches(area, body.getBoundingClientRect()));
      const ids = touched.map(({ object }) => object.id);
      // Without Shift, the audio objects chosen before are dropped, while other kinds of chosen
      // things stay. With Shift, all of them stay.
      const others = [...selection].filter((id) => isAdding || !audioObjects.get(id));
      select(...others, ...ids);
    },
  };
}

function touches(area: DOMRect, box: DOMRect): boolean {
  // A body that is not laid out measures 0 by 0 and is not touched. Edges that just meet do count.
  const isShown = box.width > 0 || box.height > 0;
  const isBeside = box.right < area.left || box.left > area.right;
  return isShown && !isBeside && box.bottom >= area.top && box.top <= area.bottom;
}
