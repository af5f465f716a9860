import type { CueOf } from "../../parser/ast.ts";
import { cueParameter, isSwitchedOn } from "../../parser/cueParameter.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";

type UiCue = CueOf<"cueUi">;

/** Whether the cue changes how something looks. Others only fire a cue, or work with presets. */
export function changesLook(cue: UiCue): boolean {
  const action = cueParameter(cue, "action");
  const names = cue.args.some(({ type }) => ["uid", "selector", "target"].includes(type));
  return names && (action === undefined || action === "toggle");
}

/** Whether the cue says how the score looks from the beginning; what fires something else waits for its moment. */
export function isFirstLook(cue: UiCue): boolean {
  const isByHand = isSwitchedOn(cue, "click") || isSwitchedOn(cue, "drag-click");
  return (
    changesLook(cue) &&
    !isByHand &&
    !(["trig", "action"] as const).some((key) => cueParameter(cue, key) !== undefined)
  );
}

/** Whether the cue closes a panel until somebody opens it. Then it stays open, also when the playhead passes its place. */
export function isClosedPanel(cue: UiCue, element: Element | null): boolean {
  const uid = cueParameter(cue, "uid");
  return isFirstLook(cue) && uid !== undefined && findElementByUid(String(uid)) === element;
}
