import { expect, test } from "vitest";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { checkAttributes, checkMarkup } from "./safeMarkup.ts";

const drawing = readDrawing(
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"></svg>`,
);

test.each([
  `<g id="a"><path d='M0 "0"' xlink:href="#b"/>Fish &amp; &#x263A; <!-- a < b --></g>\n<text>1 > 0</text>`,
  `<g xmlns:my="urn:my" my:note="onclick"><my:thing/></g>`,
  `<style><![CDATA[ a > b { } ]]></style>`,
  "",
])("can stand in a drawing: %s", (markup) => expect(() => checkMarkup(markup, drawing)).not.toThrow());

test.each([
  "<g>",
  "</g>",
  "</g><g>",
  "<g></svg></g>",
  "<g><p></g></p>",
  "a < b",
  "Fish & chips",
  "&nbsp;",
  "&#0;",
  "&#xD800;",
  "&#x110000;",
  "<g id=a/>",
  `<g id="a" id="b"/>`,
  `<g id="a<b"/>`,
  `<g id="a""/>`,
  "<!-- a -- b -->",
  `<?xml version="1.0"?>`,
  `<g inkscape:label="a"/>`,
  `<g xmlns:my=""/>`,
  `<g><a xmlns:my="urn:my"/><my:b/></g>`,
  "<g>\u0001</g>",
  "]]>",
  "&constructor;",
  "<!DOCTYPE g><g/>",
  `${"<g>".repeat(6000)}${"</g>".repeat(6000)}`,
])("would make the drawing unreadable: %s", (markup) => expect(() => checkMarkup(markup, drawing)).toThrow());

test.each([
  "<script>alert(1)</script>",
  `<xlink:SCRIPT href="x"/>`,
  `<g onclick="alert(1)"/>`,
  `<a xlink:href=" java&#10;script:alert(1)"/>`,
  `<animate attributeName="href" values="#a;javascript:alert(1)"/>`,
  `<iframe srcdoc="&lt;script>alert(1)&lt;/script>"/>`,
])("would run a script: %s", (markup) => expect(() => checkMarkup(markup, drawing)).toThrow("no scripts"));

test.each([
  [{ onload: "alert(1)" }],
  [{ href: "JavaScript:alert(1)" }],
  [{ "inkscape:label": "a" }],
  [{ xmlns: "" }],
  [{ "xlink:": "a" }],
  [{ fill: "\u0001" }],
])("the attributes %j are refused", (attrs) => expect(() => checkAttributes(attrs, drawing)).toThrow());

test("ordinary attributes are taken, and a bad one may be removed", () => {
  checkAttributes(
    { "xlink:href": "#a", fill: "red", "data-velmora": "text(on a javascript: line)", onclick: "" },
    drawing,
  );
});
