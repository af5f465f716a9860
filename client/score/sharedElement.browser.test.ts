/*
 * Names elements in one copy of a drawing and looks them up in a fresh copy, as another screen
 * would.
 */
import { expect, test } from "vitest";
import { elementOfName, nameForAll } from "./sharedElement.ts";

test("each element of a drawing is found again by its name, with an id or without", () => {
  // The last one repeats an id, so its cues name it. The "#1" inside them isn't at the end and
  // must not be read as a place.
  const content = `<g id="a"/><g data-velmora="fade()"/><g data-velmora="fade()"/><g id="a" data-velmora="osc(addr:&quot;x#1&quot;)"/>`;
  document.body.innerHTML = `<svg>${content}</svg>`;
  const names = Array.from(document.querySelectorAll("g"), nameForAll);
  document.body.innerHTML = `<svg>${content}</svg>`;
  expect(names.map((name) => elementOfName(name!))).toEqual([...document.querySelectorAll("g")]);
  expect(elementOfName("fade()#3")).toBeNull();
});
