import { drawingScope } from "../state/project.ts";
import { onProject } from "../state/projectLife.ts";
import { button, openDialogCard } from "../ui/dialogCard.ts";
import { element } from "../ui/element.ts";
import { endNotice, isNoticeShown, showNotice } from "../ui/noticeBar.ts";
import { inWords } from "./drawnName.ts";

/** Problems that come later, with a saved drawing or a page, are told together. */
const GATHERING_MS = 300;
/** Files are read one after the other, and nobody has read the first notice when the next is due. */
const UNREAD_MS = 4000;
const MOST_LISTED = 3;
const WIDE_PX = 900;
const LIST = "score-problems";

interface Notice {
  readonly text: string;
  readonly files: readonly string[];
  /** Of the page's clock, in ms. */
  readonly at: number;
}

interface Problem {
  readonly text: string;
  /** False once somebody has mended it. */
  readonly stands: () => boolean;
}

/** Problems that nobody has been told of yet, by what they are about. */
const noted = new Map<string, string>();
/** All that were noted, told or not, until they are mended. */
const known = new Map<string, Problem>();
/** Files of which this device plays no kind. Their composer may not even know such a device. */
const foreign = new Set<string>();
/** A page that is opened again and again says what is wrong with it once. */
const told = new Set<string>();
let last: Notice = { text: "", files: [], at: 0 };
let isPlayable = false;
let telling: ReturnType<typeof setTimeout> | undefined;

/**
 * The score plays without what is `about` this cue or file, but its composer wants to know. A caller that has waited for a
 * file says for which drawing: another one may be open by now. It `stands` as long as cues speak of the file, if nobody
 * knows better.
 */
export function noteProblem(
  about: string,
  problem: string,
  drawing = drawingScope(),
  stands = () => isSpokenOf(about),
): void {
  if (drawing?.signal.aborted) return;
  known.set(about, { text: problem, stands });
  if (told.has(problem)) return;
  noted.set(about, problem);
  tellSoon();
}

/** Whether cues still speak of a file. They may leave out its folder and its ending. */
function isSpokenOf(about: string): boolean {
  const [name = about] = /[^/@]+(?=\)?\/?$)/.exec(about) ?? [];
  const bare = name.replace(/\.\w+$/, "");
  return document.querySelector(`[data-velmora*="${CSS.escape(bare)}"]`) !== null;
}

/** To be called when what a problem was about is there now, or is right. */
export function endProblem(about: string): void {
  const problem = known.get(about);
  if (!problem) return;
  forget(about, problem);
  if (isNoticeShown(last.text)) show(standing(), last.files);
  renewList();
}

/** Forgets a problem: who makes the same mistake again is told again. */
function forget(about: string, { text }: Problem): void {
  known.delete(about);
  noted.delete(about);
  told.delete(text);
}

/** A save may have mended some. Whoever works on the score wants to know what is left. */
export function tellWhatIsLeft(): void {
  const before = known.size;
  const left = standing();
  if (known.size < before) show(left, []);
  renewList();
}

/** All that is wrong as the score stands now. */
function standing(): string[] {
  for (const [about, problem] of known) if (!problem.stands()) forget(about, problem);
  return [...new Set(Array.from(known.values(), ({ text }) => text))];
}

/** This device can't play a sound or a film that others may play. */
export function noteForeignFile(name: string, drawing = drawingScope()): void {
  if (drawing?.signal.aborted || told.has(name)) return;
  foreign.add(name);
  tellSoon();
}

function tellSoon(): void {
  if (isPlayable) telling ??= setTimeout(tellProblems, GATHERING_MS);
}

/** The playhead never comes to it, though it was drawn to be met. */
export function notePlaceless(element: Element, text: string): void {
  const problem = `${text} stands on ${inWords(element)}, which has no place in a drawing. Put it on a shape or on plain text.`;
  console.warn(`[score] ${problem}`);
  const stands = () => element.isConnected && element.getAttribute("data-velmora")?.includes(text) === true;
  noteProblem(text, problem, undefined, stands);
}

/** Those noted since the last question. */
export function takeProblems(): string[] {
  const problems = [...noted.values()];
  noted.clear();
  return problems;
}

function tellProblems(): void {
  telling = undefined;
  const news = { problems: takeProblems(), files: [...foreign] };
  foreign.clear();
  if (news.problems.length + news.files.length === 0) return;
  for (const known of [...news.problems, ...news.files]) told.add(known);
  renewList();
  const isUnread = isNoticeShown(last.text) && performance.now() - last.at < UNREAD_MS;
  const isAboutScore = isUnread || news.problems.length > 0;
  show(
    isAboutScore ? [...new Set([...news.problems, ...standing()])] : [],
    isUnread ? [...news.files, ...last.files] : news.files,
  );
}

function show(problems: readonly string[], files: readonly string[]): void {
  const text = [tellForeign(files), tellInShort(problems)].filter(Boolean).join("\n\n");
  if (!text) {
    endNotice(last.text);
    return;
  }
  last = { text, files, at: performance.now() };
  showNotice(text, ...(problems.length > 1 ? [button("Show all", showAll)] : []));
}

function showAll(): void {
  const dialog = openDialogCard(
    LIST,
    "What needs a look",
    element("ul", {}, ...listItems()),
    element(
      "div",
      { class: "dialog-footer" },
      button("Close", () => dialog.close()),
    ),
  );
}

function listItems(): HTMLElement[] {
  const left = standing();
  return (left.length > 0 ? left : ["Nothing any more."]).map((problem) => element("li", {}, problem));
}

/** Renews the list that is open: whoever reads it while the score is saved sees what that has mended. */
function renewList(): void {
  document.querySelector(`#${LIST} ul`)?.replaceChildren(...listItems());
}

function tellForeign([first, ...others]: readonly string[]): string {
  if (first === undefined) return "";
  const count = others.length;
  const more = count === 0 ? "" : ` and ${count} other ${count === 1 ? "file" : "files"} of this score`;
  return `This device can't play “${first}”${more}. WAV, MP3, M4A and MP4 play on all devices.`;
}

function tellInShort(problems: readonly string[]): string {
  const [first] = problems;
  if (first === undefined) return "";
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
  endNotice(last.text);
  noted.clear();
  known.clear();
  foreign.clear();
  told.clear();
});
onProject("playable", () => {
  isPlayable = true;
  tellProblems();
});
