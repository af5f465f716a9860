/*
 * Turns the tokens of a page cue into a tree of pages and patterns, with the action that follows
 * once they are done. The reader moves from left to right, so the pattern is taken first and the
 * parameters after it. Patterns may hold patterns: `toPagePattern` and `toSequence` call each
 * other until literals are left, and a count is told from a page only then.
 */
import type { AfterAction, CuePage, PageLiteral, PagePattern, PageSequence } from "./ast.ts";
import type { TokenReader } from "./tokenReader.ts";
import { readParameter, readStep } from "./written.ts";
import type { WrittenPattern, WrittenStep } from "./writtenValue.ts";

/** `page(Pseq(intro:4, outro:2, 3), after:nav(scroll@B))` */
export function readPage(reader: TokenReader): CuePage {
  reader.open("LParen");
  const pattern = toPagePattern(readStep(reader));
  // A bare word puts null in this list and still counts as the first, so after:home followed by
  // after:nav(A) gives no action.
  const actions: (AfterAction | null)[] = [];
  while (reader.takeIf("Comma")) {
    if (reader.takeIf("After")) actions.push(readAfter(reader));
    else reader.passOver(readParameter(reader));
  }
  reader.close("RParen");
  return { type: "cuePage", pattern, onCompletion: actions[0] ?? null };
}

/** A bare word after the colon asks for nothing. */
function readAfter(reader: TokenReader): AfterAction | null {
  reader.expect("Colon", '":"');
  const name = reader.takeIf("nav") ?? reader.expect("Identifier", "an action");
  // `nav` is a token kind of its own and never leaves here, so it goes on to its bracket.
  if (name.kind === "Identifier" && reader.peek() !== "LParen") return null;
  reader.open("LParen");
  const action = readAddressed(reader);
  reader.close("RParen");
  return { control: name.image, ...action };
}

/** `scroll@B`: a word and perhaps where it goes. */
export function readAddressed(reader: TokenReader): { arg: string; target: string | null } {
  const arg = reader.expect("Identifier", "an action or a page").image;
  const target = reader.takeIf("At") ? reader.expect("Identifier", "a target").image : null;
  return { arg, target };
}

function toPagePattern(step: WrittenStep): PagePattern {
  switch (step.kind) {
    case "pattern":
      return toSequence(step);
    case "group":
      return toPagePattern(step.step);
    case "pageStep":
      return literal({ page: step.page, dur: step.dur });
    case "NumberLiteral":
      return literal(Number(step.image));
    case "Identifier":
    case "NoteLiteral":
      return literal(step.image);
    default:
      return literal(null);
  }
}

/** How often the pages run stands last among them, or after them when they are a list of their own. */
function toSequence({ name, steps }: WrittenPattern): PageSequence {
  const [first, second] = steps;
  if (first?.kind === "chord") {
    // In Pseq([p1, p2:3], inf) the chord holds the pages and `inf` is the count. A second step in
    // brackets is not taken as a count, and `repeats` is then 1.
    const repeats = second && second.kind !== "group" ? countOf(toPagePattern(second)) : null;
    return { type: name, list: first.steps.map(toPagePattern), repeats: repeats ?? 1 };
  }
  const pages = steps.map(toPagePattern);
  const last = pages.at(-1);
  // The length check keeps a lone number as a page: Pseq(5) is page 5 once, while Pseq(a, b, 3) is
  // a and b three times.
  const repeats = pages.length > 1 && last ? countOf(last) : null;
  return repeats === null
    ? { type: name, list: pages, repeats: 1 }
    : { type: name, list: pages.slice(0, -1), repeats };
}

function countOf(page: PagePattern): number | "inf" | null {
  if (page.type !== "Literal") return null;
  return typeof page.value === "number" || page.value === "inf" ? page.value : null;
}

function literal(value: PageLiteral["value"]): PageLiteral {
  return { type: "Literal", value };
}
