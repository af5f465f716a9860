import { onProject } from "../state/projectLife.ts";
import { showNotice } from "../ui/noticeBar.ts";

/** What nobody could read in the drawing that is open, by its text, and why. */
const unreadable = new Map<string, string>();

export function noteUnreadableCue(text: string, problem: string): void {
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

/** The score plays without them, but its composer wants to know. */
function tellUnreadableCues(): void {
  const [first, ...others] = takeUnreadableCues();
  if (first === undefined) return;
  const count =
    others.length > 0 ? `${others.length + 1} cues cannot be read. The first:` : "A cue cannot be read:";
  showNotice(`${count} ${first}`);
}

onProject("opening", () => unreadable.clear());
onProject("playable", tellUnreadableCues);
