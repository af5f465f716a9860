import { cuesIn } from "../../parser/cueId.ts";

/** What a performer has typed: which of its lines belong together, and what one expression asks for. */
export interface ConsoleLine {
  /** All of it, as one line. */
  readonly text: string;
  /** What stands before " > "; empty for none. */
  readonly target: string;
  readonly expression: string;
}

interface Expression {
  readonly text: string;
  /** Its first line and its last, counted from 0. */
  readonly first: number;
  readonly last: number;
  /** All of its parentheses are closed. */
  readonly isWhole: boolean;
}

/** Where a reader stands. Parentheses between quotes do not count. */
interface Nesting {
  depth: number;
  quote: string;
}

/** These do nothing without an element of the score; a metronome may name its own. */
const ELEMENT_CUES =
  /^(?:cue:)?(?:(?:rotate|scale|scaleXY|trans|o2p|colou?r|fade|oscCtrl|controlXY|draw|image|midi)\s*\(|metro(?:nome)?\s*\((?!.*\btarget\s*:))/i;

export function needsElement(expression: string): boolean {
  return cuesIn(expression).some((cue) => ELEMENT_CUES.test(cue));
}

export const inOneLine = (text: string): string => text.replace(/\s+/g, " ").trim();

/** Null for a blank line and for a comment. */
export function readLine(line: string): ConsoleLine | null {
  const text = inOneLine(line);
  if (isGap(text)) return null;
  const at = endOfTarget(text);
  const [target, expression] = [text.slice(0, at).trim(), text.slice(at + 1).trim()];
  return at > 0 && target && expression
    ? { text, target, expression }
    : { text, target: "", expression: text };
}

/** All expressions of a text. A blank line or a comment ends also one whose parentheses are open. */
export function splitExpressions(text: string): string[] {
  return readExpressions(text, { endsAtGaps: true }).map((expression) => expression.text);
}

/** The expression at a position of the text; where none is, the one at the end that is still being written. */
export function expressionAt(text: string, position: number): string {
  const line = text.slice(0, position).split("\n").length - 1;
  const expressions = readExpressions(text, { endsAtGaps: false });
  const here = expressions.find(({ first, last, isWhole }) => isWhole && first <= line && line <= last);
  return (here ?? expressions.find(({ isWhole }) => !isWhole))?.text ?? "";
}

function readExpressions(text: string, { endsAtGaps }: { endsAtGaps: boolean }): Expression[] {
  const expressions: Expression[] = [];
  let lines: string[] = [];
  let first = 0;
  let last = 0;
  let nesting: Nesting = { depth: 0, quote: "" };
  const end = (isWhole: boolean) => {
    if (lines.length > 0) expressions.push({ text: lines.join(" "), first, last, isWhole });
    lines = [];
    nesting = { depth: 0, quote: "" };
  };
  for (const [index, written] of text.split("\n").entries()) {
    const line = written.trim();
    if (isGap(line)) {
      if (endsAtGaps) end(false);
      continue;
    }
    if (lines.length === 0) first = index;
    last = index;
    lines.push(line);
    for (const character of line) read(character, nesting);
    if (nesting.depth <= 0) end(true);
  }
  end(false);
  return expressions;
}

function isGap(line: string): boolean {
  return line === "" || line.startsWith("//") || line.startsWith("#");
}

/** A comparison stands within parentheses. Older scores have whole cues as the names of their elements. */
function endOfTarget(text: string): number {
  const nesting: Nesting = { depth: 0, quote: "" };
  return text.split("").findIndex((character) => {
    read(character, nesting);
    return character === ">" && nesting.depth === 0;
  });
}

function read(character: string, nesting: Nesting): void {
  if (nesting.quote) {
    if (character === nesting.quote) nesting.quote = "";
  } else if (nesting.depth > 0 && (character === '"' || character === "'")) nesting.quote = character;
  else if (character === "(") nesting.depth += 1;
  else if (character === ")") nesting.depth -= 1;
}
