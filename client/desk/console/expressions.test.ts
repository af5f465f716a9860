/*
 * Pins down how typed text is read: where the target of a line ends, which lines make one
 * expression, which expression belongs to the cursor, and which cues need an element. The cases
 * call the functions on plain strings, without a page.
 */
import { expect, test } from "vitest";
import { expressionAt, needsElement, readLine, splitExpressions } from "./expressions.ts";

test.each([
  ["box > rotate(dur:2)", "box", "rotate(dur:2)"],
  ["  box  >\n rotate(\n dur:2 )", "box", "rotate( dur:2 )"],
  ["a > b > c", "a", "b > c"],
  ["> fade(dur:1)", "", "> fade(dur:1)"],
  ["box >", "", "box >"],
  ["synth(if:x>3)", "", "synth(if:x>3)"],
  ["rotate(90)-2 > rotate(45)", "rotate(90)-2", "rotate(45)"],
  ["it's > fade(dur:1)", "it's", "fade(dur:1)"],
  ['text(value:"a) > b")', "", 'text(value:"a) > b")'],
])("of %j, the target is %j", (line, target, expression) => {
  // Only the first ">" outside parentheses divides. With nothing before or behind it, the whole
  // line is the expression.
  expect(readLine(line)).toMatchObject({ target, expression });
});

test("comments and blank lines say nothing", () => {
  expect(["", " \n", "// rotate(90)", " # rotate(90)"].map(readLine)).toEqual([null, null, null, null]);
});

// A surplus parenthesis ends its expression and does not count for the next, and a gap ends an
// open one, so one broken cue does not swallow those after it.
test.each([
  ["osc(addr:a)\nosc(addr:b) osc(addr:c)", ["osc(addr:a)", "osc(addr:b) osc(addr:c)"]],
  ["synth(freq:[220,\n  330])", ["synth(freq:[220, 330])"]],
  ["fade(\n\nfade(dur:1)", ["fade(", "fade(dur:1)"]],
  ["rotate(dur:2))\nosc(addr:a)", ["rotate(dur:2))", "osc(addr:a)"]],
  ['text(value:"half (")\nosc(addr:a)', ['text(value:"half (")', "osc(addr:a)"]],
  ["// a\nosc(addr:a)\n# b\nfade(dur:1", ["osc(addr:a)", "fade(dur:1"]],
])("all of %j", (text, expressions) => {
  expect(splitExpressions(text)).toEqual(expressions);
});

test("the expression at the cursor is found in any of its lines, and between two there is none", () => {
  const text = "synth(\n\nfreq:220)\n\nosc(addr:a)";
  const at = (place: string) => expressionAt(text, text.indexOf(place));
  // The blank line within the synth belongs to it, for here gaps do not end an expression.
  expect(["synth", "\nfreq", "220", "osc", "\nosc"].map(at)).toEqual([
    ...Array(3).fill("synth( freq:220)"),
    "osc(addr:a)",
    "",
  ]);
  // The cursor stands on a blank line between two whole expressions, so the unclosed one at the
  // end answers.
  expect(expressionAt(`${text}\n\nfade(\n dur:`, text.indexOf("\nosc"))).toBe("fade( dur:");
});

test("cues that move or change something need an element, wherever in the line they stand", () => {
  const lines = [
    "Colour (to:red)",
    "trans(to:[1,2])",
    "osc(addr:a) fade(dur:1)",
    "synth(freq:1)",
    "text(fade())",
  ];
  // A fade inside the parentheses of a text is no cue of its own, while one behind an osc is.
  expect(lines.map(needsElement)).toEqual([true, true, true, false, false]);
});
