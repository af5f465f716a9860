/*
 * Checks the nesting that wrapping calls leave in a real document, and the turning centre of
 * elements drawn with display none. Trees are compared as short strings, so a wrong order, a
 * doubled group or a lost sibling shows up as a text difference.
 */
import { expect, test } from "vitest";
import { centreOf, ensureAnimWrapper, ensureMover } from "./wrappers.ts";

/** Classes and ids from the outside in. */
const nesting = (root: Element): string => {
  // An id wins over a class, so wrappers, which have no id, appear by class: a rect "a" inside a
  // group of class "w" reads "w(a)".
  const names = [...root.children].map(
    (child) => `${child.id || child.getAttribute("class")}${nesting(child)}`,
  );
  return names.length > 0 ? `(${names.join(" ")})` : "";
};

test.each([
  ["a shape", '<rect id="a"/>', "(velmora-anim-trans(velmora-anim(velmora-anim-rotate(a))) b)"],
  [
    "a group",
    '<g id="a"><rect id="c"/></g>',
    "(velmora-anim-trans(a(velmora-anim(velmora-anim-rotate(c)))) b)",
  ],
  [
    "a group on a path",
    '<g id="a"><g class="velmora-o2p-anim"><rect id="c"/></g></g>',
    "(velmora-anim-trans(a(velmora-o2p-anim(velmora-anim(velmora-anim-rotate(c))))) b)",
  ],
  [
    "a group copied with its wrapper",
    '<g id="a"><g class="velmora-anim"><rect id="c"/></g></g>',
    "(velmora-anim-trans(a(velmora-anim(velmora-anim-rotate(c)))) b)",
  ],
])("%s is wrapped once for each kind, whatever comes first, and keeps its place", (_, drawn, expected) => {
  // The mover must end up outside the base whether it is made before or after it.
  for (const movesFirst of [true, false]) {
    document.body.innerHTML = `<svg>${drawn}<rect id="b"/></svg>`;
    const element = document.querySelector<SVGGraphicsElement>("#a")!;
    if (movesFirst) ensureMover(element);
    const turned = ensureAnimWrapper(element, "rotate");
    ensureAnimWrapper(element);
    ensureMover(element);
    // A repeated call must hand back the remembered group instead of nesting another.
    expect(ensureAnimWrapper(element, "rotate")).toBe(turned);
    expect(nesting(document.querySelector("svg")!)).toBe(expected);
  }
});

// The rect's middle is 100 + 20 / 2 and 40 + 10 / 2; the word's height depends on the font, so any
// number passes.
test.each([
  ["a shape", `<rect id="a" style="display: none" x="100" y="40" width="20" height="10"/>`, [110, 45]],
  [
    "a word",
    `<text id="a" style="display: none" x="100" text-anchor="middle">o</text>`,
    [100, expect.any(Number)],
  ],
])("%s that is drawn hidden has a middle about which it turns once it is shown", (_, drawn, middle) => {
  document.body.innerHTML = `<svg>${drawn}</svg>`;
  const { x, y } = centreOf(document.querySelector<SVGGraphicsElement>("#a")!)!;
  expect([x, y]).toEqual(middle);
});
