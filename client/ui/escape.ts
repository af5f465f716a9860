import { ESCAPE } from "./keyTable.ts";

/**
 * Escape backs out of one thing at a press, the innermost first. Only what covers the score or takes its presses is
 * a layer; a setting that a performer has chosen never is.
 */
export interface EscapeLayer {
  /** Stable: another layer of the same id takes the place of this one. */
  readonly id: string;
  readonly tier: EscapeTier;
  isActive(): boolean;
  /** Backs out of this layer alone. */
  dismiss(): void;
}

/** From the outermost to the innermost. */
const TIERS = [
  /** A page in place of the score. */
  "view",
  /** A mode in which presses on the score mean something else. */
  "mode",
  /** Sidebars and consoles. */
  "panel",
  /** What is selected inside a mode. */
  "selection",
  /** A step within a mode that waits for a press, such as choosing a place. */
  "substate",
  /** Menus, dialogs and choosers on top of everything else. */
  "popup",
  /** Media that fill the screen. */
  "overlay",
] as const;

export type EscapeTier = (typeof TIERS)[number];

const TEXT_FIELDS = "input, textarea, select, [contenteditable]:not([contenteditable='false'])";

/** In the order in which they came: of two in one tier, the first is dismissed first. */
const layers = new Map<string, EscapeLayer>();

export function registerEscapeLayer(layer: EscapeLayer): void {
  layers.set(layer.id, layer);
}

/** Whether there is something of these tiers to back out of. */
export const isAnyOpen = (...tiers: readonly EscapeTier[]): boolean =>
  [...layers.values()].some((layer) => tiers.includes(layer.tier) && attempt(layer, "isActive"));

/** Captured, so that layers hear of the key before anybody else. */
addEventListener("keydown", backOut, { capture: true });

function backOut(event: KeyboardEvent): void {
  if (event.key !== ESCAPE.key || event.defaultPrevented) return;
  if (event.ctrlKey || event.metaKey || event.altKey) return;
  // A field cancels its own edit, and the browser closes a dialog of its own.
  if (event.target instanceof Element && event.target.matches(TEXT_FIELDS)) return;
  if (document.querySelector("dialog[open]")) return;
  const layer = innermost();
  if (!layer) return;
  event.preventDefault();
  event.stopPropagation();
  attempt(layer, "dismiss");
  console.log(`[shortcuts] esc → ${layer.id}`);
}

function innermost(): EscapeLayer | undefined {
  const active = [...layers.values()].filter((layer) => attempt(layer, "isActive"));
  return active.sort((one, other) => TIERS.indexOf(other.tier) - TIERS.indexOf(one.tier))[0];
}

function attempt(layer: EscapeLayer, task: "isActive" | "dismiss"): boolean {
  try {
    return layer[task]() === true;
  } catch (error) {
    console.warn(`[shortcuts] layer "${layer.id}" ${task} threw`, error);
    return false;
  }
}
