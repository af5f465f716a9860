import { onProject } from "../state/projectLife.ts";
import { endNotice, showNotice } from "../ui/noticeBar.ts";
import { inWords } from "./drawnName.ts";

/** What is wrong with the cues of the project that is open, by their texts, and not yet told. */
const unreadable = new Map<string, string>();
/** A page that is opened again and again says what is wrong with it once. */
const told = new Set<string>();
let isPlayable = false;
let lastNotice = "";

/** Cues that come later, with a saved drawing or a page, are told together. */
const GATHERING_MS = 300;
const MOST_LISTED = 3;
const WIDE_PX = 900;
let telling: ReturnType<typeof setTimeout> | undefined;

export function noteUnreadableCue(text: string, problem: string): void {
  if (told.has(problem)) return;
  unreadable.set(text, problem);
  if (isPlayable) telling ??= setTimeout(tellUnreadableCues, GATHERING_MS);
}

/** The playhead never comes to it, though it was drawn to be met. */
export function notePlaceless(element: Element, text: string): void {
  const problem = `${text} stands on ${inWords(element)}, which has no place in a drawing. Put it on a shape or on plain text.`;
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
  lastNotice = tellInShort(first, problems);
  showNotice(lastNotice);
}

function tellInShort(first: string, problems: readonly string[]): string {
  if (problems.length === 1) return `The score needs a look: ${first}`;
  const heading = `${problems.length} things in the score need a look`;
  // Who plays from a phone needs the score more than the list.
  if (innerWidth < WIDE_PX) return `${heading}. The first: ${first}`;
  const listed = problems.slice(0, MOST_LISTED).map((problem) => `– ${problem}`);
  const more = problems.length - listed.length;
  return [`${heading}:`, ...listed, ...(more > 0 ? [`and ${more} more.`] : [])].join("\n");
}

onProject("opening", () => {
  clearTimeout(telling);
  telling = undefined;
  isPlayable = false;
  endNotice(lastNotice);
  unreadable.clear();
  told.clear();
});
onProject("playable", () => {
  isPlayable = true;
  tellUnreadableCues();
});
