/*
 * Keeps the font size of a panel in storage and hands it to the styles as a variable.
 */
import { storage } from "../../core/storage.ts";

/** In px, for the editor; the log is one smaller. */
const FONT_MIN = 9;
const FONT_MAX = 24;
const FONT_USUAL = 12;

const FONT_SIZE_KEY = "velmora.livecode.fontSize";
const VARIABLE = "--lc-font-size";

export function adjustFontSize(panel: HTMLElement, step: number): void {
  // Without a readable number in the variable, the step counts from 12.
  const size = Number.parseInt(getComputedStyle(panel).getPropertyValue(VARIABLE), 10) || FONT_USUAL;
  storage.set(FONT_SIZE_KEY, String(Math.max(FONT_MIN, Math.min(FONT_MAX, size + step))));
  applyFontSize(panel);
}

export function applyFontSize(panel: HTMLElement): void {
  const size = Number(storage.get(FONT_SIZE_KEY));
  // A missing value turns into 0 or NaN and fails here, which leaves the panel's style alone.
  if (size >= FONT_MIN && size <= FONT_MAX) panel.style.setProperty(VARIABLE, `${size}px`);
}
