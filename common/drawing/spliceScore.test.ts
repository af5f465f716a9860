import { describe, expect, test } from "vitest";
import { normalizeDslIdsInSvg } from "../../server/projects/score/cueIds.ts";
import { type Drawing, readDrawing } from "./drawing.ts";
import {
  groupSvgElements,
  insertSvgElements,
  nameSvgElements,
  setAttributes,
  setSvgElementAttrs,
  spliceExtentLine,
  wrapSvgElement,
} from "./spliceScore.ts";

/** A drawing as drawing programs write it, with every trap they leave for a search for `id="..."`. */
const drawing = `\uFEFF<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<!-- Created with a drawing program: don't edit <g id="dot"> here -->
<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "svg11.dtd" [
  <!ENTITY ns "http://www.w3.org/2000/svg"> <!-- it's > here -->
]>
<svg xmlns="&ns;" xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape" viewBox="0 0 100 100">
  <style><![CDATA[ #dot > g { fill: red } </g> ]]></style>
  <g
     inkscape:label="a > b"
     id="layer1">
    <g id="empty"/>
    <rect data-uid="dot" inkscape:id="dot" id='dot' width="1"
      height='2' />
    <text id="words" x="1">Fish &amp; chips</text>
    <text id="spans"><tspan id="t1">one</tspan></text>
  </g>
  <g id="fade(&quot;a&quot;,&#10;b)"><path d="M0,0"/></g>
  <circle id="last"/>
</svg>
<!-- </svg> -->
`.replaceAll("\n", "\r\n");

const drawn = readDrawing(drawing);

const setCue = (svg: Drawing, id: string, cue: string) =>
  setAttributes(svg, [{ element: svg.byId.get(id)![0]!, attributes: { "data-velmora": cue } }]);

const edited = (from: string, to: string) => {
  expect(drawing).toContain(from);
  return drawing.replace(from, () => to);
};

test.each([
  { id: "dot", from: "<rect", to: "height='2' />" },
  { id: "empty", from: '<g id="empty"', to: "/>" },
  { id: "layer1", from: "<g\r\n", to: "</tspan></text>\r\n  </g>" },
  { id: 'fade("a",\nb)', from: '<g id="fade', to: '<path d="M0,0"/></g>' },
])("the element $id is found whole", ({ id, from, to }) => {
  const start = drawing.indexOf(from);
  const end = drawing.indexOf(to, start) + to.length;
  expect(drawn.byId.get(id)).toMatchObject([{ start, end }]);
});

describe("setting attributes leaves every other byte", () => {
  test("cue text is escaped and added at the end of the tag", () => {
    expect(setCue(drawn, "dot", 'text("<&$&")')).toBe(
      edited("height='2' />", `height='2' data-velmora="text(&quot;&lt;&amp;$&amp;&quot;)" />`),
    );
    expect(setCue(drawn, "empty", "page(a)")).toBe(edited('"empty"/>', '"empty" data-velmora="page(a)"/>'));
    expect(setCue(drawn, "words", "")).toBe(drawing);
  });

  test("one on its own line, in single quotes, joins the line before; an empty one goes", () => {
    const svg = `<svg><g id="a"\n   data-velmora='old'\n   x="1"/></svg>`;
    expect(setCue(readDrawing(svg), "a", "new")).toBe(`<svg><g id="a" data-velmora="new"\n   x="1"/></svg>`);
    expect(setCue(readDrawing(svg), "a", "")).toBe(`<svg><g id="a"\n   x="1"/></svg>`);
  });

  test("ids and names that are none stay; an empty value removes", () => {
    const attrs = { id: "x", "1x": "y", width: null, height: 7, "data-a": "a>b" };
    expect(setSvgElementAttrs(drawn, "dot", attrs)).toBe(
      edited(` width="1"\r\n      height='2'`, ` height="7" data-a="a>b"`),
    );
  });

  test("plain text is replaced, text in further elements stays", () => {
    expect(setSvgElementAttrs(drawn, "words", {}, "$1 < 2")).toBe(edited("Fish &amp; chips", "$1 &lt; 2"));
    expect(setSvgElementAttrs(drawn, "spans", {}, "two")).toBe(drawing);
  });
});

test("an element is wrapped in a group, with the line breaks of the file", () => {
  const circle = '<circle id="last"/>';
  expect(wrapSvgElement(drawn, "last", 'w"1', "fade(a<b)")).toBe(
    edited(circle, `<g id="w&quot;1" data-velmora="fade(a&lt;b)">\r\n${circle}\r\n</g>`),
  );
});

test("elements are grouped in document order; what lay between them follows", () => {
  const svg = `<svg><a id="a"/> <b id="b"/>\n<c id="c"><d id="d"/></c></svg>`;
  expect(groupSvgElements(readDrawing(svg), ["c", "a"], "g1", "score.svg")).toEqual({
    ok: true,
    svg: `<svg><g id="g1">\n<a id="a"/>\n<c id="c"><d id="d"/></c>\n</g> <b id="b"/>\n</svg>`,
  });
  expect(groupSvgElements(readDrawing(svg), ["a", "b"], "g1", "score.svg", 'text("<")')).toMatchObject({
    svg: expect.stringContaining('<g id="g1" data-velmora="text(&quot;&lt;&quot;)">'),
  });
  expect(groupSvgElements(readDrawing(svg), ["a", "x", "y"], "g1", "score.svg")).toEqual({
    ok: false,
    error: 'Element id="x" not found in score.svg',
  });
  for (const ids of [
    ["a", "a"],
    ["d", "c"],
  ])
    expect(() => groupSvgElements(readDrawing(svg), ids, "g1", "")).toThrow("itself");
});

test.each([
  `<svg>\n<g id="a"><g></g></svg>`,
  `<svg>\n<g a="1" a="2"/></svg>`,
  `<svg>\n${"<a".repeat(100_000)}`,
])("a drawing that no browser opens is left alone: %.40s", (svg) => {
  expect(() => readDrawing(svg)).toThrow("damaged and stays as it is. At line 2:");
});

test("an element gets its first id where it was seen, as it was seen, and no other's", () => {
  const svg = readDrawing(`<svg><g><a x="1"/><a id="" x="2"/></g><b id="b"/></svg>`);
  const second = { place: 3, tag: `<a id="" x="2"` };
  expect(nameSvgElements(svg, [{ ...second, id: "n" }])).toBe(
    `<svg><g><a x="1"/><a id="n" x="2"/></g><b id="b"/></svg>`,
  );
  for (const refused of [
    [{ ...second, place: 2, id: "n" }],
    [{ ...second, id: "b" }],
    [{ place: 4, tag: `<b id="b"/>`, id: "n" }],
    ["n", "m"].map((id) => ({ ...second, id })),
  ])
    expect(nameSvgElements(svg, refused)).toBeNull();
});

test("markup goes before the end of the drawing, not of one inside it or in a comment", () => {
  expect(insertSvgElements(drawn, "<g/>")).toBe(edited("</svg>\r\n<!--", "\r\n<g/>\r\n</svg>\r\n<!--"));
  expect(insertSvgElements(readDrawing("<svg><svg></svg></svg><!-- </svg> -->"), "<g/>")).toMatch(
    "</svg>\n<g/>\n</svg><!--",
  );
  expect(insertSvgElements(readDrawing("<svg/>"), "<g/>")).toBeNull();
});

test("an extent line stands before its element, once, and leaves no trace", () => {
  const line = (x: number) => `<g id="line"><path d="M${x}"/></g>`;
  const once = spliceExtentLine(drawn, "last", "line", line(1)) ?? "";
  expect(once).toContain(`  ${line(1)}\r\n<circle id="last"/>`);
  expect(spliceExtentLine(readDrawing(once), "last", "line", line(2))).toBe(once.replace("M1", "M2"));
  expect(spliceExtentLine(readDrawing(once), "gone", "line", "")).toBe(drawing);
  expect(spliceExtentLine(readDrawing(once), "gone", "line", line(2))).toBeNull();
  expect(() => spliceExtentLine(drawn, "last", "dot", "")).toThrow("no group");
});

describe("cue texts in ids", () => {
  test("move into their own attribute, once", () => {
    const { out, renames, skipped } = normalizeDslIdsInSvg(drawn);
    const cue = "fade(&quot;a&quot;,&#10;b)";
    expect(renames).toEqual([{ from: cue, to: expect.stringMatching(/^vlm-[a-z\d]{6}$/) }]);
    expect(out).toBe(edited(`id="${cue}"`, `id="${renames[0]?.to}" data-velmora="${cue}"`));
    expect(skipped).toEqual([]);
    expect(normalizeDslIdsInSvg(readDrawing(out))).toEqual({ out, renames: [], skipped: [] });
  });

  test("name their element by a free uid, in their own quotes, and give way to a cue that is there", () => {
    const svg = [
      `<svg><a x="1>2"\n  id='cue:Fade(uid:a, "x")'/>`,
      `<b id="fade(uid:a)"/><c id="page(uid:b)"/><d id="b"/>`,
      `<e id="stop()" title="a > b" data-velmora="x"/><f id="colours(x)" data-id="fade(x)"/></svg>`,
    ].join("\n");
    const { out, renames, skipped } = normalizeDslIdsInSvg(readDrawing(svg));
    expect(out).toContain(`<a x="1>2"\n  id='a' data-velmora='cue:Fade(uid:a, "x")'/>`);
    expect(renames.map(({ to }) => to)).toEqual([
      "a",
      expect.stringMatching(/^vlm-/),
      expect.stringMatching(/^vlm-/),
    ]);
    expect(skipped).toEqual(["stop()"]);
    expect(out.split("\n").at(-1)).toBe(svg.split("\n").at(-1));
  });

  test("take along what names them, one another's cues as well", () => {
    const svg = `<svg><a id="o2p(uid:p, path:'stop(uid:s)')"/><b id="stop(uid:s)"/><use href="#stop(uid:s)"/></svg>`;
    expect(normalizeDslIdsInSvg(readDrawing(svg)).out).toBe(
      `<svg><a id="p" data-velmora="o2p(uid:p, path:'s')"/><b id="s" data-velmora="stop(uid:s)"/><use href="#s"/></svg>`,
    );
  });
});
