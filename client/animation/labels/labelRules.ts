import type { AnimCfg } from "../animCfg.ts";

/** Performers get a label where there is something to start, to pause or to switch. */
export function isLabelled({ label, ...cfg }: AnimCfg): boolean {
  if (!label) return false;
  if (cfg._armed) return true;
  if (cfg.init === "ghost") return false;
  return cfg.oscToggle || cfg.toggleStates !== null || (label.marksOsc === true && cfg.osc > 0);
}

export type LabelledCfg = Pick<AnimCfg, "_armed" | "_armState" | "_fadeIn" | "_fadeInTriggered">;

/** Whether a label shows as its animation stands. `style` is the element's own. */
export function isLabelShown(
  cfg: LabelledCfg | undefined,
  style: Pick<CSSStyleDeclaration, "display" | "visibility" | "opacity">,
  isOnScore: boolean,
): boolean {
  if (cfg?._armed) return !isOnScore || ["armed", "running", "paused"].includes(cfg._armState);
  if (isOnScore && cfg?._fadeIn !== undefined) return cfg._fadeInTriggered;
  return style.display !== "none" && style.visibility !== "hidden" && style.opacity !== "0";
}
