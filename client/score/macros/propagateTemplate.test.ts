// biome-ignore-all lint/suspicious/noTemplateCurlyInString: placeholders are written so in a score.
import { expect, test } from "vitest";
import {
  applyPlaceholders,
  evaluateExpr,
  readTemplate,
  splitCueExprs,
  splitTopLevelArgs,
  withMemberUid,
} from "./propagateTemplate.ts";

test("a template parts into its cues and its arguments, each in its order", () => {
  // Only commas outside brackets part the body, so two cues separated by white space stay one
  // piece. The calls rnd and Prand count as arguments, which makes them `${1}` and `${2}` in the
  // order written.
  expect(
    readTemplate("propagate(rnd(1,2), scale(values:[1,${1}])\n color(#f00), Prand(1,2,inf), pause(${2}))"),
  ).toEqual({
    cues: ["scale(values:[1,${1}])\n color(#f00)", "pause(${2})"],
    args: ["rnd(1,2)", "Prand(1,2,inf)"],
  });
  // An empty part in the middle is kept so that later ones hold their position, but an empty end
  // is dropped.
  expect(splitTopLevelArgs("a,,f(1,2),")).toEqual(["a", "", "f(1,2)"]);
  expect(splitCueExprs(" rotate(dur: 4)\n  fade(in: [1, 2]) ")).toEqual([
    "rotate(dur: 4)",
    "fade(in: [1, 2])",
  ]);
  // The first text does not end with a bracket, and the second has a space before its opening one.
  for (const text of ["propagate(scale(2))-2", "propagate (scale(2))"]) {
    expect(readTemplate(text)).toBe("malformed propagate() template");
  }
  for (const text of ["propagate()", "propagate(rnd(1,2))"]) {
    expect(readTemplate(text)).toBe("empty propagate()");
  }
});

test("an argument is drawn where it is a number or a draw, and copied otherwise", () => {
  // Each row gives the text, the random number and the result. For irnd(2,6), 0.999 * 5 floors to
  // 4, so the upper bound 6 can be reached; rnd(2, -.5) gives 2 + 0.5 * -2.5 = 0.75 with its
  // bounds reversed.
  const drawn: [string, number, number | string][] = [
    ["rnd ( [red, teal, 3] )", 0, "red"],
    ["rnd ( [red, teal, 3] )", 0.99, 3],
    ["rnd(0.5, 2)", 0.5, 1.25],
    ["rnd(2, -.5)", 0.5, 0.75],
    ["irnd(2,6)", 0, 2],
    ["irnd(2,6)", 0.999, 6],
    ["+5", 0, 5],
    [".5", 0, 0.5],
    ["1.", 0, "1."],
    ["irnd(1.5, 3)", 0, "irnd(1.5, 3)"],
    ["rand(0.5, 2)", 0, "rand(0.5, 2)"],
    ["Prand(0.5,1,2,inf)", 0, "Prand(0.5,1,2,inf)"],
  ];
  for (const [text, random, value] of drawn) expect(evaluateExpr(text, () => random)).toBe(value);
});

test("each placeholder has a draw of its own, and one without an argument stays", () => {
  const draws = [0, 0.25, 0.5];
  const random = () => draws.shift()!;
  // Both uses of `${1}` draw separately, 0 * 4 and 0.25 * 4. The second argument goes in
  // literally, and its own `${1}` stays because that number has already been filled.
  expect(applyPlaceholders("f(${1},${1},${2},${3})", ["rnd(0,4)", "$&${1}"], random)).toBe(
    "f(0,1,$&${1},${3})",
  );
});

test("every member's cue gets a uid where its form has room for one", () => {
  // With index 3, each written uid gains "_3"; a generated one goes only into the last cue of the
  // text.
  const given: [string, string][] = [
    ["color(uid:m) scale(2, uid : m)", "color(uid:m_3) scale(2, uid:m_3)"],
    ["color(#f00) scale(2)", "color(#f00) scale(2, uid:new)"],
    ["rotate()", "rotate(uid:new)"],
    ["text(value:hi, )", "text(value:hi, uid:new)"],
    ["button(trigger:nav(p), mode:overlay)", "button(trigger:nav(p), mode:overlay, uid:new)"],
    ["button(trigger:nav(p), style(color:red))", "button(trigger:nav(p), style(color:red))"],
    ["pause(5)", "pause(5)"],
    ["stop()", "stop()"],
    ["stop", "stop"],
    ["text(value:'druid: hi')", "text(value:'druid: hi', uid:new)"],
  ];
  for (const [cue, result] of given) expect(withMemberUid(cue, 3, () => "new")).toBe(result);
});
