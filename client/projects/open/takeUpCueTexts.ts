import { makeListeners } from "../../core/listeners.ts";
import { noteSource, sourceOf } from "../../score/drawingSource.ts";
import { findWritten, isMember, writtenCue } from "../../score/macros/writtenCue.ts";
import { parseScore } from "../../score/mountScore.ts";
import { rewriteCue } from "./rewriteCue.ts";

/** The attributes that carry cue text. An id holds parentheses only when it is one. */
const CUE_TEXTS =
  /\s+(?:data-velmora\s*=\s*(?:"[^"]*"|'[^']*')|id\s*=\s*(?:"[^"(]*\([^"]*"|'[^'(]*\([^']*'))/g;

const takings = makeListeners("[cue] What follows saved cues failed:");

/** Called when cues that somebody has saved have come to the screen. */
export const onCuesTakenUp = takings.add;

/** The lines that show how far sounds reach. Each screen draws them anew by the cues. */
const EXTENT_LINES = /<g\b[^>]*\sdata-extent-for="[^>]*>.*?<\/g>(?:\r?\n)?/gs;

/**
 * Takes up a saved drawing that differs from the one on the screen in cue texts alone, while the score plays on.
 * Answers false, with nothing done, when there is more to it: then the drawing has to be opened anew.
 */
export async function takeUpCueTexts(drawing: Element, text: string): Promise<boolean> {
  const source = sourceOf(drawing);
  if (!source) return false;
  if (text === source.text) return true;
  if (withoutCues(text) !== withoutCues(source.text)) return false;
  const changes = changedCues(source.text, text).map(({ ids, cue }) => ({
    shown: ids ? ids.flatMap((id) => findWritten(drawing, id)) : [],
    cue,
  }));
  if (changes.some(({ shown }) => shown.length === 0 || shown.some(isMember))) return false;
  noteSource(drawing, { ...source, text });
  for (const { shown, cue } of changes)
    for (const element of shown) if (writtenCue(element) !== cue) await rewriteCue(element, cue);
  takings.tell();
  return true;
}

function withoutCues(text: string): string {
  return text.replaceAll(EXTENT_LINES, "").replaceAll(CUE_TEXTS, "");
}

interface CueChange {
  /** What the element is called now, and what it was called before; null when others are called so, too. */
  readonly ids: readonly string[] | null;
  readonly cue: string;
}

/** The drawings hold the same elements in the same order. */
function changedCues(before: string, now: string): CueChange[] {
  const [old = [], saved = []] = [before, now].map((text) => [
    ...parseScore(text.replaceAll(EXTENT_LINES, "")).querySelectorAll("*"),
  ]);
  return saved.flatMap((element, index) => {
    const earlier = old[index];
    const cue = writtenCue(element);
    if (!earlier || cue === writtenCue(earlier)) return [];
    const isAlone = saved.filter(({ id }) => id === element.id).length === 1;
    return [{ ids: isAlone ? [...new Set([element.id, earlier.id])] : null, cue }];
  });
}
