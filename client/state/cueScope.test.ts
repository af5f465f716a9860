import { expect, test } from "vitest";
import { makeScope } from "../core/scope.ts";
import { endCueScope, scopeOf } from "./cueScope.ts";
import { replaceDrawingScope } from "./project.ts";

test("what begins on an element as its cues go is over at once, and its next cues have a scope of their own", () => {
  const over: string[] = [];
  const element = {} as Element;
  replaceDrawingScope(makeScope());
  scopeOf(element).add(() => scopeOf(element).add(() => over.push("begun as it ended")));
  endCueScope(element);
  expect(over).toEqual(["begun as it ended"]);
  scopeOf(element).add(() => over.push("next"));
  expect(over).toHaveLength(1);
  replaceDrawingScope(null);
  expect(over).toEqual(["begun as it ended", "next"]);
});
