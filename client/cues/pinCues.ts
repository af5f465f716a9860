import { defineCue, type FoundCue } from "../engine/defineCue.ts";
import { onAnyCueFound, onMeasuring } from "../engine/scanHooks.ts";
import { isWatched } from "../engine/watchedCues.ts";
import type { CueOf } from "../parser/ast.ts";
import { writtenUid } from "../parser/cueId.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { onMoved } from "../score/movedElements.ts";
import { scopeOf } from "../state/cueScope.ts";
import { registerPin, registerPinRelease } from "../transport/pins/cuePin.ts";
import { pinHomeOf } from "../transport/pins/pinHome.ts";
import { findReleasePoint } from "../transport/pins/pinOptions.ts";

/** Pins on what is not shown. They hold once it is. */
const hidden = new Map<Element, () => boolean>();

function pinOnceShown(element: Element, pin: () => boolean): void {
  if (pin()) return;
  hidden.set(element, pin);
  scopeOf(element).add(() => hidden.delete(element));
}

/** `pin(…)` holds its element or lets go of another's; `pin:30` on any other cue holds the element that carries it. */
function takePin(element: Element | null, cue: CueOf<"cuePin">): boolean {
  return cue.release ? registerPinRelease(element, cue.release) : registerPin(element, cue.dur, cue);
}

function secondsPinned({ cue, expression }: FoundCue): number {
  return isWatched(cue, expression) ? Number(cueParameter(cue, "pin")) || 0 : 0;
}

function pinWithCue(found: FoundCue): void {
  const seconds = secondsPinned(found);
  const { element, expression } = found;
  if (seconds > 0)
    pinOnceShown(element, () => registerPin(element, seconds, { uid: writtenUid(expression) }));
}

onMeasuring((found) => {
  for (const each of found) {
    const { element, cue } = each;
    if (cue.type === "cuePin" || secondsPinned(each) > 0) pinHomeOf(element);
    const point = cue.type === "cuePin" && cue.until && findReleasePoint(element, cue.until);
    if (point) pinHomeOf(point);
  }
  // The playhead meets their notes alone, so that no rule for other cues finds them.
  for (const each of found) if (each.cue.type === "cueNotation") pinWithCue(each);
});
defineCue("cuePin", {
  readsDrawing: true,
  /** First of all: what another cue draws for the element, such as a staff or a picture, is then held with it. */
  prime({ element, cue }) {
    pinOnceShown(element, () => takePin(element, cue));
    const what = cue.release ? `release:${cue.release}` : (cue.dur ?? "until released");
    console.log(`[assignCues] pin(${what}${cue.edge ? `, edge:${cue.edge}` : ""}) → registered`);
    return undefined;
  },
  found: () => "taken",
  fire: (cue, { element }) => void takePin(element, cue),
});
onAnyCueFound((found) => {
  pinWithCue(found);
  return undefined;
});
onMoved(({ element }) => {
  for (const [pinned, pin] of hidden) if (element.contains(pinned) && pin()) hidden.delete(pinned);
});
