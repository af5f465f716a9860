/*
 * Keeps a toggle button's `aria-pressed` in step with the element it shows or hides. The uid kept
 * in `data-toggles` joins the two: marking a button looks up the present state by it, and later
 * visibility events are matched against it.
 */
import { isHidden } from "../../animation/visibility/appear.ts";
import { onVisibility } from "../../animation/visibility/visibility.ts";
import type { CueAst } from "../../parser/ast.ts";
import { cueParameter } from "../../parser/cueParameter.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";

/** A button whose `ui()` cue toggles an element looks pressed while that element is shown. */
export function markToggle(button: HTMLElement, cue: CueAst): void {
  const uid = cueParameter(cue, "uid");
  if (cue.type !== "cueUi" || cueParameter(cue, "action") !== "toggle" || typeof uid !== "string") return;
  button.dataset.toggles = uid;
  refresh(button);
}

function refresh(button: HTMLElement): void {
  // An element that is not found, or is no SVG element, counts as not shown.
  const target = findElementByUid(button.dataset.toggles ?? "");
  showPressed(button, target instanceof SVGElement && !isHidden(target));
}

function showPressed(button: HTMLElement, isPressed: boolean): void {
  button.setAttribute("aria-pressed", String(isPressed));
}

onVisibility(({ uid, visible }) => {
  for (const button of document.querySelectorAll<HTMLElement>(".velmora-cue-button[data-toggles]"))
    if (button.dataset.toggles === uid) showPressed(button, visible);
});
