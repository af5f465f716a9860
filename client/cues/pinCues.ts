import { clearWithDrawing } from "../control/drawingCleanup.ts";
import { isFiredByPlayhead } from "../engine/firedByPlayhead.ts";
import { registerCueHandler } from "../engine/handlers.ts";
import {
  type FoundCue,
  onAnyCueFound,
  onCueFound,
  onCuesReleased,
  onMeasuring,
} from "../engine/scanHooks.ts";
import type { CueOf } from "../parser/ast.ts";
import { writtenUid } from "../parser/cueId.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { onMoved } from "../score/movedElements.ts";
import { registerPin, registerPinRelease, unregisterPin } from "../transport/pins/cuePin.ts";
import { pinHomeOf } from "../transport/pins/pinHome.ts";
import { findReleasePoint } from "../transport/pins/pinOptions.ts";

/** Pins on what is not shown. They hold once it is. */
const hidden = new Map<Element, () => boolean>();
const joinDrawing = clearWithDrawing(() => hidden.clear());

function pinOnceShown(element: Element, pin: () => boolean): void {
  if (pin()) return;
  joinDrawing();
  hidden.set(element, pin);
}

/** `pin(…)` holds its element or lets go of another's; `pin:30` on any other cue holds the element that carries it. */
function takePin(element: Element | null, cue: CueOf<"cuePin">): boolean {
  return cue.release ? registerPinRelease(element, cue.release) : registerPin(element, cue.dur, cue);
}

function secondsPinned({ cue, expression }: FoundCue): number {
  return isFiredByPlayhead(cue, expression) ? Number(cueParameter(cue, "pin")) || 0 : 0;
}

onMeasuring((found) => {
  for (const each of found) {
    const { element, cue } = each;
    if (cue.type === "cuePin" || secondsPinned(each) > 0) pinHomeOf(element);
    const point = cue.type === "cuePin" && cue.until && findReleasePoint(element, cue.until);
    if (point) pinHomeOf(point);
  }
});
onCueFound("cuePin", ({ element, cue }) => {
  pinOnceShown(element, () => takePin(element, cue));
  const what = cue.release ? `release:${cue.release}` : (cue.dur ?? "until released");
  console.log(`[assignCues] pin(${what}${cue.edge ? `, edge:${cue.edge}` : ""}) → registered`);
  return "taken";
});
onAnyCueFound((found) => {
  const seconds = secondsPinned(found);
  const { element, expression } = found;
  if (seconds > 0)
    pinOnceShown(element, () => registerPin(element, seconds, { uid: writtenUid(expression) }));
  return undefined;
});
onCuesReleased((element) => {
  hidden.delete(element);
  unregisterPin(element);
});
onMoved(({ element }) => {
  for (const [pinned, pin] of hidden) if (element.contains(pinned) && pin()) hidden.delete(pinned);
});
registerCueHandler("cuePin", (cue, { element }) => void takePin(element, cue));
