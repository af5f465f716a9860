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
import { registerPin, registerPinRelease, unregisterPin } from "../transport/pins/cuePin.ts";
import { pinHomeOf } from "../transport/pins/pinHome.ts";
import { findReleasePoint } from "../transport/pins/pinOptions.ts";

/** `pin(…)` holds its element or lets go of another's; `pin:30` on any other cue holds the element that carries it. */
function takePin(element: Element | null, cue: CueOf<"cuePin">): void {
  if (cue.release) registerPinRelease(element, cue.release);
  else registerPin(element, cue.dur, cue);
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
  takePin(element, cue);
  const what = cue.release ? `release:${cue.release}` : (cue.dur ?? "until released");
  console.log(`[assignCues] pin(${what}${cue.edge ? `, edge:${cue.edge}` : ""}) → registered`);
  return "taken";
});
onAnyCueFound((found) => {
  const seconds = secondsPinned(found);
  if (seconds > 0) registerPin(found.element, seconds, { uid: writtenUid(found.expression) });
  return undefined;
});
onCuesReleased(unregisterPin);
registerCueHandler("cuePin", (cue, { element }) => takePin(element, cue));
