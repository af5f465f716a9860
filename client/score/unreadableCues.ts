import { onProject } from "../state/projectLife.ts";
import { showNotice } from "../ui/noticeBar.ts";

/** What is wrong with the cues of the project that is open, by their texts, and not yet told. */
const unreadable = new Map<string, string>();
/** A page that is opened again and again says what is wrong with it once. */
const told = new Set<string>();
let isPlayable = false;

/** Cues that come later, with a saved drawing or a page, are told together. */
const GATHERING_MS = 300;
let telling: ReturnType<typeof setTimeout> | undefined;

export function noteUnreadableCue(text: string, problem: string): void {
  if (told.has(problem)) return;
  unreadable.set(text, problem);
  if (isPlayable) telling ??= setTimeout(tellUnreadableCues, GATHERING_MS);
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
  telling = undefined;
  const problems = takeUnreadableCues();
  const [first] = problems;
  if (first === undefined) return;
  for (const problem of problems) told.add(problem);
  showNotice(
    `${problems.length > 1 ? `${problems.length} things in the score need a look. The first:` : "The score needs a look:"} ${first}`,
  );
}

onProject("opening", () => {
  clearTimeout(telling);
  telling = undefined;
  isPlayable = false;
  unreadable.clear();
  told.clear();
});
onProject("playable", () => {
  isPlayable = true;
  tellUnreadableCues();
});
