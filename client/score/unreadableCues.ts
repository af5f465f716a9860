import { clearWithDrawing } from "../control/drawingCleanup.ts";

/** What nobody could read in the drawing that is open, by its text, and why. */
const unreadable = new Map<string, string>();
const joinDrawing = clearWithDrawing(() => unreadable.clear());

export function noteUnreadableCue(text: string, problem: string): void {
  joinDrawing();
  unreadable.set(text, problem);
}

/** The playhead never comes to it, though it was drawn to be met. */
export function notePlaceless({ localName, id }: Element, text: string): void {
  const problem = `${text} stands on <${localName} id="${id}">, which has no place in a drawing. Put it on a shape or on plain text.`;
  console.warn(`[score] ${problem}`);
  noteUnreadableCue(text, problem);
}

/** The problems noted since the last question. */
export function takeUnreadableCues(): string[] {
  const problems = [...unreadable.values()];
  unreadable.clear();
  return problems;
}
