/*
 * Checks that a shape's new id is carried to what refers to it while the rest of the drawing stays
 * as it was. Whole texts are compared: one template score is filled with the old id and again with
 * the new one, and the patched first must equal the second. Small drawings then show one rule
 * apiece, and the last test covers an id that is not there.
 */
import { expect, test } from "vitest";
import { readDrawing } from "../../common/drawing/drawing.ts";
import { patchSvgId } from "./patchSvgId.ts";

/** Whatever can name a shape, "@" standing for where it does, among what only looks like it. */
const score = `\uFEFF<?xml version="1.0"?>
<!-- <use href="#rotate(dur:9)"/> -->
<!DOCTYPE svg [ <!ENTITY link "http://www.w3.org/1999/xlink"> ]>
<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="&link;"
   xmlns:inkscape='http://www.inkscape.org/namespaces/inkscape'>
  <style><![CDATA[ #@css { fill: url("#@") } /* & > */ .a:hover { fill: #eee } ]]></style>
  <style> <!-- --> g &gt; #@css, .b { mask: url(#other) }</style>
  <rect id="@"   fill='&#35;eee'
    width = "4"/>
  <use id='clone'	xlink:href='#@' x="&#x31;"/><use href="&#x23;@" inkscape:label="#rotate(dur:9)"/>
  <g style="fill:red;mask:url(&quot;#@&quot;) ; stroke : url( '#@' )"><textPath href="#rotate(dur:90)"/></g>
  <animate href="#@" begin="0s; clone.end+1s"/>
  <inkscape:path-effect linkedpaths="#clone,0,1|#@,0,1"/>
  <path id='o2p(path:"@", dur:1)'/><use href='#o2p(path:"@", dur:1)'/>
  <text data-velmora='fade(target:&quot;@&quot;) text("rotate(dur:9)") button(trigger:"rotate(dur:9)")'>#rotate(dur:9)</text>
  <text data-velmora="propagate(o2p(path:'@', dur:\${1}), rnd(1,2)) trans(to:[clone, '@'])" id="words"/>
</svg>
`.replaceAll("\n", "\r\n");

/** A style sheet has backslashes before what else would end a name. */
const withId = (id: string) =>
  score.replaceAll("@css", id.replaceAll(/[^\w-]/g, "\\$&")).replaceAll("@", () => id);

// The three ids ask for different writing: brackets and a colon, which a style sheet needs
// escaped, a percent sign, and a plain word.
test.each(["rotate(dur:5)", "fade(dur:2%)", "lamp"])(
  "what names a shape follows its id to %s, and nothing else changes",
  (newId) => {
    const before = readDrawing(withId("rotate(dur:9)"));
    // The old id also stands in the template as fixed text, in a comment, a label and quoted
    // words, so a plain search and replace would fail here. So would losing the \r\n line ends or
    // the mark at the very start.
    expect(patchSvgId(before, "score.svg", { oldId: "rotate(dur:9)", newId })).toBe(withId(newId));
  },
);

// In the first row the clone stays at #x because `a` still bears that id. In the second, `stop()`
// belongs to a shape that keeps it, so the renamed one gets the first number tried, 2, and its
// clone follows to stop()-2. In the third, data-name goes because its value has a bracket and
// would bring the old cue back.
test.each([
  {
    what: "of several with one id, clones show the first",
    ids: ["x", "y"],
    before: `<svg><a id='x'/><b id="x"/><use href="#x"/></svg>`,
    after: `<svg><a id='x'/><b id="y"/><use href="#x"/></svg>`,
  },
  {
    what: "a shape that gets another's cue stays apart from it",
    ids: ["x", "stop()"],
    before: `<svg><a id="stop()"/><b id="x"/><use href="#x"/><use href="#stop()"/></svg>`,
    after: `<svg><a id="stop()"/><b id="stop()-2"/><use href="#stop()-2"/><use href="#stop()"/></svg>`,
  },
  {
    what: "a cue is named as its composer has written it, and leaves no former self beside the id",
    ids: ["page_x28_a_x29_", "page(b)"],
    before: `<svg><a data-name="page(a)" id="page_x28_a_x29_"/><b data-velmora="fade(target:'page(a)')"/></svg>`,
    after: `<svg><a id="page(b)"/><b data-velmora="fade(target:'page(b)')"/></svg>`,
  },
  {
    what: "a name gets the quotes that it needs",
    ids: ["x", 'text("x")'],
    before: `<svg><a id='x'/><b mask="url(#x)" data-velmora="o2p(path:x, uid:x)"/></svg>`,
    after: `<svg><a id='text("x")'/><b mask="url('#text(%22x%22)')" data-velmora="o2p(path:'text(&quot;x&quot;)', uid:x)"/></svg>`,
  },
  {
    what: "a style sheet with a number beyond all signs is no hindrance",
    ids: ["x", "y"],
    before: `<svg><style>#\\110000 z { fill: red }</style><a id="x"/><use href="#x"/></svg>`,
    after: `<svg><style>#\\110000 z { fill: red }</style><a id="y"/><use href="#y"/></svg>`,
  },
])("$what", ({ ids: [oldId = "", newId = ""], before, after }) => {
  expect(patchSvgId(readDrawing(before), "score.svg", { oldId, newId })).toBe(after);
});

test("an id that nothing bears is refused", () => {
  const names = { oldId: "gone", newId: "x" };
  // The call sits in a function so that `toThrow` can catch what it throws; the string need only
  // be part of the message.
  expect(() => patchSvgId(readDrawing("<svg/>"), "score.svg", names)).toThrow("id not found in score.svg");
});
