import { withoutDragTokens } from "../../score/dragToken.ts";
import { elementsOf } from "../../score/drawingSource.ts";
import { writtenCue } from "../../score/macros/writtenCue.ts";
import { parseScore } from "../../score/parseScore.ts";

/** What is compared of an element. */
export interface NamedCue {
  readonly id: string;
  readonly cue: string;
}

/** What a saved drawing has that the one before had not, as far as a score can take it up while it plays. */
export interface DrawingChanges {
  /** Of all elements, to be compared with the next save. */
  readonly cues: readonly NamedCue[];
  readonly rewritten: readonly RewrittenElement[];
  /** Drawn since, over everything else. */
  readonly added: readonly Element[];
  /** So many of the last elements have gone. */
  readonly removed: number;
}

/** An element that has another cue text now, or its first id. */
export interface RewrittenElement {
  /** Its place in the drawing. */
  readonly index: number;
  readonly id: string;
  readonly formerId: string;
  readonly cue: string;
  readonly formerCue: string;
  /** Others have the same id. */
  readonly isAmbiguous: boolean;
  /** Copies of it may stand elsewhere. */
  readonly isInBlock: boolean;
}

/**
 * The attributes that carry cue text, an id that holds parentheses being one, and the ids that this system gives to
 * elements without any.
 */
const CUE_TEXTS =
  /\s+(?:data-velmora\s*=\s*(?:"[^"]*"|'[^']*')|id\s*=\s*(?:"[^"(]*\([^"]*"|'[^'(]*\([^']*')|id="vlm-[a-z\d]{6}")/g;

/** The lines that show how far sounds reach. Each screen draws them anew by the cues. */
const EXTENT_LINES = /<g\b[^>]*\sdata-extent-for="[^>]*>.*?<\/g>(?:\r?\n)?/gs;

/** What needs nothing but to stand in the drawing. */
const PLAIN = "g, path, circle, rect, ellipse, line, polyline, polygon, text, tspan, title";
const MACRO = /^\s*(?:propagate|reuse|use)\s*\(/;
const REFERENCE = /url\(|href=/;

/** Reading a large drawing holds up a score that plays, so nothing is read twice. */
export interface AlreadyRead {
  /** The cues of the drawing before. */
  readonly cues?: readonly NamedCue[] | undefined;
  /** The saved drawing. */
  readonly now?: SVGSVGElement | undefined;
}

/** Null when there is more to it: then the drawing has to be opened anew. */
export function drawingChanges(before: string, now: string, read: AlreadyRead = {}): DrawingChanges | null {
  const [drawnBefore, drawnNow] = [withoutCues(before), withoutCues(now)];
  if (!isContinued(drawnBefore, drawnNow) && !isContinued(drawnNow, drawnBefore)) return null;
  const old = read.cues ?? cuesOf(elementsOf(parseScore(before)));
  const elements = elementsOf(read.now ?? parseScore(now));
  const cues = cuesOf(elements);
  const drawn = elements.slice(old.length);
  const added = drawn.filter(({ parentElement }) => parentElement === elements[0]);
  const needsOpening = (text: string) => MACRO.test(text) || isDragged(text);
  if (drawn.some((each) => !each.matches(PLAIN) || needsOpening(writtenCue(each) || each.id))) return null;
  if (added.some(({ outerHTML }) => REFERENCE.test(outerHTML))) return null;
  const counts = new Map<string, number>();
  for (const { id } of elements) counts.set(id, (counts.get(id) ?? 0) + 1);
  const rewritten: RewrittenElement[] = [];
  for (const [index, element] of elements.slice(0, old.length).entries()) {
    const { id: formerId, cue: formerCue } = old[index]!;
    const { id, cue } = cues[index]!;
    if (cue === formerCue && id === formerId) continue;
    if (cue !== formerCue && (isDragged(cue) || isDragged(formerCue))) return null;
    // A cue that moves from an id to its attribute leaves an element of another name.
    if (formerId !== "" && id !== formerId && id !== cue) return null;
    const isAmbiguous = id !== "" && counts.get(id) !== 1;
    const isInBlock = element.closest('[id^="reuse("]') !== null;
    rewritten.push({ index, id, formerId, cue, formerCue, isAmbiguous, isInBlock });
  }
  return { cues, rewritten, added, removed: Math.max(0, old.length - elements.length) };
}

/** What makes a shape draggable is taken out of the cue texts as their drawing opens. */
function isDragged(text: string): boolean {
  return withoutDragTokens(text) !== text;
}

function cuesOf(elements: readonly Element[]): NamedCue[] {
  return elements.map((element) => ({ id: element.id, cue: writtenCue(element) }));
}

function withoutCues(text: string): string {
  return text.replaceAll(EXTENT_LINES, "").replaceAll(CUE_TEXTS, "");
}

/** Whether nothing differs but what now stands before the end of the drawing. */
function isContinued(before: string, now: string): boolean {
  if (before === now) return true;
  const end = before.lastIndexOf("</");
  return (
    now.length > before.length && now.startsWith(before.slice(0, end)) && now.endsWith(before.slice(end))
  );
}
