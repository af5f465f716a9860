/*
 * Checks the complaints that depend on the drawing around an element: uids already taken, names
 * that nothing bears, and templates on an element without a group. Cue texts are tried on the
 * shapes of one small score, in which “wheel” is the one uid in use.
 */
import { afterEach, expect, test } from "vitest";
import { makeTestRun } from "../../../animation/animationForTests.ts";
import { defineElementCue } from "../../../animation/elementCue.ts";
import { makeScope } from "../../../core/scope.ts";
import { openScore } from "../../../engine/scoreForTests.ts";
import { replaceDrawingScope } from "../../../state/project.ts";
import { checkOnElement } from "./checkOnElement.ts";

defineElementCue("cueRotate", { plan: () => ({ mode: "" }), begin: makeTestRun });
afterEach(() => replaceDrawingScope(null));

test("a copied uid and a template without a group are told before they are saved", async () => {
  // The scope must be there before the score is opened; afterEach takes it away again.
  replaceDrawingScope(makeScope());
  await openScore(
    `<g id="group"><rect id="one" width="9" height="9" data-velmora="rotate(uid:wheel)"/></g><rect id="two" width="9" height="9"/>`,
  );
  const told = (text: string, id: string) =>
    checkOnElement(text, document.getElementById(id)!).map(({ text: words, at }) => [at, words]);
  const copied = [expect.any(Number), expect.stringContaining("moves as “wheel” already")];
  expect(told("osc(addr:a) rotate(uid:wheel)", "two")).toEqual([copied]);
  // The same uid on an osc cue is no clash, and the rotation here has one of its own.
  expect(told("osc(uid:wheel) rotate(uid:other)", "two")).toEqual([]);
  // The element that already carries the uid may keep it.
  expect(told("rotate(uid:wheel)", "one")).toEqual([]);
  const missing = (name: string) => [expect.any(Number), expect.stringContaining(`called “${name}”`)];
  // The point [9, 9] in the list is no name, and a trigger may name a uid, so just two complaints
  // remain.
  expect(told("fade(target:nobody) trans(to:[one, nowhere, [9, 9]], trig:wheel)", "two")).toEqual([
    missing("nobody"),
    missing("nowhere"),
  ]);
  // A uid is no name of a shape, and not every shape is a line.
  expect(told("fade(target:wheel) o2p(path:group) ui(uid:wheel, action:toggle)", "two")).toEqual([
    missing("wheel"),
    missing("group"),
  ]);
  // Of the three triggers only the plain unknown name is told; a fader's value and the playhead
  // pass.
  expect(
    told("osc(addr:a, trig:boat) osc(addr:a, trig:fader.t>0.5) osc(addr:a, trig:playhead)", "two"),
  ).toEqual([missing("boat")]);
  const misspelt = [expect.any(Number), "nothing here is called “whel”. Do you mean “wheel”?"];
  expect(
    told("scale(sx:follow(whel.norm, 1, 2), if:whel.norm>0.5) osc(addr:a, trig:whel.norm>0.5)", "two"),
  ).toEqual([misspelt, misspelt, misspelt]);
  // Neither knob nor wheel2 is in the drawing, yet these references pass without complaint, unlike
  // “whel” above.
  expect(told("scale(sx:follow(wheel.norm), sy:follow(knob.x), if:wheel2.norm>0.5)", "two")).toEqual([]);
  // The same template is refused on a lone rect and accepted on the group.
  expect(told("propagate(rotate())", "two")).toEqual([[0, expect.stringContaining("no group")]]);
  expect(told("propagate(rotate())", "group")).toEqual([]);
});
