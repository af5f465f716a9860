import { UNNAMED_COLOR } from "../../state/identity.ts";
import type { Toggle } from "../toggles/toggleRules.ts";

/** What performers have switched on an animation, by the names that scripts know of its label. */
export interface Toggled {
  oscMode: boolean;
  oscColor: string | null;
  toggleStateIndex: number;
  toggleColor: string | null;
  toggledByLocal: boolean;
}

export function readToggled({ oscMode, oscColor, stateIndex, color, isOwn }: Toggle): Toggled {
  return { oscMode, oscColor, toggleStateIndex: stateIndex, toggleColor: color, toggledByLocal: isOwn };
}

/** Shows who has switched it. A state that somebody has claimed comes before OSC. */
export function mark(area: HTMLElement, { oscMode, oscColor, toggleStateIndex, toggleColor }: Toggled): void {
  const isClaimed = toggleStateIndex > 0 && toggleColor !== null;
  area.classList.toggle("is-claimed", isClaimed);
  area.classList.toggle("sends-osc", oscMode && !isClaimed);
  area.style.setProperty("--mark", (isClaimed ? toggleColor : oscColor) ?? UNNAMED_COLOR);
}
