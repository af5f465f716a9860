/*
 * Turns a fader by hand when it has a valid `hmode:`. The fader keeps its turn as a share, which
 * is converted to an angle for showing and back again after a pull. A drawn handle is wired up at
 * once; without one, a ring is made as soon as the fader has a size on screen. Both go through the
 * same follow function, so holding and redrawing work alike, and both are cleaned up with the
 * fader's scope.
 */
import {
  constrainRotation,
  denormalizeRotation,
  drawnAngle,
  normalizeHmodeValue,
  normalizeRotation,
  parseRotRange,
  rotationTowards,
} from "../../../control/rotationMath.ts";
import { watchLayout } from "../../../core/frame.ts";
import { announce } from "../../../core/windowEvents.ts";
import { takeInHand } from "../../../presets/hands.ts";
import { boxOf } from "../../../score/boxes/boxOf.ts";
import { matrixBetween } from "../../../score/boxes/drawnMatrix.ts";
import { drawnAs } from "../../../score/drawnName.ts";
import { type PointerPlace, watchHold } from "../../../ui/drag.ts";
import { type Fader, onFader } from "./fader.ts";
import { makeRotationRing } from "./rotationRing.ts";

/** Lets a fader with `hmode:` be turned: by the element that `handle:` names, or else by a ring around it. */
onFader((fader) => {
  const { args, element, label, scope } = fader;
  const mode = normalizeHmodeValue(String(args["hmode"] ?? ""));
  if (!mode) return;
  const range = parseRotRange(args["rotrange"], mode);
  const angleNow = () => denormalizeRotation(fader.turned ?? 0, mode, range);

  const follow = (handle: GlobalEventHandlers & Element, show: (angle: number) => void) => {
    show(angleNow());
    // The picture follows the fader and not the finger, so turns from presets or from the room
    // show as well.
    fader.onMoved(() => show(angleNow()));
    let isHeld = false;
    const pull = ({ clientX, clientY }: PointerPlace) => {
      // Measured anew on each move, because the fader may travel or the page scroll during a hold.
      const { x, y, width, height } = element.getBoundingClientRect();
      const middle = new DOMPoint(x + width / 2, y + height / 2);
      const wanted = rotationTowards(new DOMPoint(clientX, clientY), middle);
      // The angle is brought within the mode and range first, starting from the present one, and
      // only then made a share.
      fader.turnTo(normalizeRotation(constrainRotation(wanted, mode, range, angleNow()), mode, range));
    };
    watchHold(handle, scope, (press) => {
      // A second finger on the same handle is refused while the first holds it, and so is a press
      // when takeInHand gives nothing.
      const letGo = isHeld ? null : takeInHand({ kind: "o2p", uid: fader.uid });
      if (!letGo) return null;
      isHeld = true;
      announce("velmora:o2p-touch-start");
      pull(press);
      return {
        move: pull,
        end() {
          isHeld = false;
          letGo();
        },
      };
    });
  };

  const drawn = findHandle(fader);
  if (drawn) {
    const before = drawn.getAttribute("transform") ?? "";
    // showDrawn overwrites the whole attribute, so the text it had is put back at the end.
    scope.add(() => drawn.setAttribute("transform", before));
    follow(drawn, (angle) => showDrawn(drawn, fader, angle));
    return;
  }
  // It is as large as the fader is when it is first seen.
  const leave = watchLayout(() => {
    const box = element.getBoundingClientRect();
    // Without layout both sides are 0, and a ring made then would have the wrong size. It waits
    // for a later look; a flat shape with one side above 0 is enough.
    if (box.width === 0 && box.height === 0) return undefined;
    return () => {
      leave();
      const ring = makeRotationRing(label, box, mode === "limited" ? [0, range] : null, scope);
      follow(ring.hit, ring.show);
    };
  });
  scope.add(leave);
});

function findHandle({ args, element }: Fader): SVGGraphicsElement | null {
  const id = String(args["handle"] ?? "").trim();
  if (!id) return null;
  const drawing = element.closest("svg");
  const found = drawing?.querySelector(`#${CSS.escape(id)}`) ?? drawnAs(drawing, id);
  if (found instanceof SVGGraphicsElement) return found;
  console.warn(`[o2pCue] Rotation handle element not found: "${id}", falling back to auto-generated ring`);
  return null;
}

/** Puts a drawn handle on the middle of its fader. Drawn pointing to the right, it points where the value is. */
function showDrawn(handle: SVGGraphicsElement, { traveller }: Fader, angle: number): void {
  const { x, y, width, height } = boxOf(handle);
  const [cx, cy] = [x + width / 2, y + height / 2];
  const paper = handle.parentElement;
  // The path and the handle may stand in different groups, so the fader's point is carried into
  // the coordinates of the handle's parent.
  const ground = paper instanceof SVGGraphicsElement ? matrixBetween(traveller.path, paper) : null;
  const to = DOMPoint.fromPoint(traveller.point).matrixTransform(ground ?? undefined);
  // The rotation applies first, about the handle's own middle, then the shift. With the middle at
  // x 20 and the fader at x 50, it moves by 30.
  handle.setAttribute(
    "transform",
    `translate(${to.x - cx}, ${to.y - cy}) rotate(${drawnAngle(angle)} ${cx} ${cy})`,
  );
}
