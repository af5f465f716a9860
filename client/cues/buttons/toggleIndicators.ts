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

export function refreshToggleIndicatorsForUid(uid: string): void {
  for (const button of toggleButtons()) if (button.dataset.toggles === uid) refresh(button);
}

function refresh(button: HTMLElement): void {
  const target = findElementByUid(button.dataset.toggles ?? "");
  const isShown =
    target instanceof SVGElement && target.style.display !== "none" && target.style.visibility !== "hidden";
  button.setAttribute("aria-pressed", String(isShown));
}

function toggleButtons(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(".velmora-cue-button[data-toggles]")];
}

addEventListener("velmora:visibility-state-loaded", () => toggleButtons().forEach(refresh));
