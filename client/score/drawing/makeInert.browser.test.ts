/*
 * Mounts small SVG texts in a real browser and checks that nothing in them runs, that harmless
 * content stays, and that shapes and styles brought from elsewhere work without touching the page.
 * Scripts and handlers in the markup push a word onto one array shared through the window, so an
 * array that is still empty after a wait means that none of them ran. Each test gets its drawing
 * from the mount helper, which also replaces the container of the test before.
 */
import { afterEach, expect, test, vi } from "vitest";
import { elementsOf, noteSource, sourceOf } from "../drawingSource.ts";
import { mountScore } from "../mountScore.ts";
import { parseScore } from "../parseScore.ts";

const ran: string[] = [];
// Inline handlers and scripts look names up on the window and can't see a module's constants.
Object.assign(window, { ran });
afterEach(() => {
  // Emptied in place, since the window holds this same array and would keep the old one if another
  // were assigned.
  ran.length = 0;
  vi.restoreAllMocks();
});

/**
 * The XML parser expands the entity, so an attribute written as "&run;" arrives as a working
 * handler although its text holds no code.
 */
const svg = (content: string) =>
  `<!DOCTYPE svg [<!ENTITY run "ran.push('entity')">]>
  <svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" viewBox="0 0 300 100">${content}</svg>`;
/**
 * The XHTML namespace makes real HTML elements of the content, with their own loading and
 * handlers.
 */
const html = (content: string) =>
  `<foreignObject width="99" height="99"><div xmlns="http://www.w3.org/1999/xhtml">${content}</div></foreignObject>`;

function mount(text: string): SVGSVGElement {
  document.body.innerHTML = `<div id="scoreContainer"></div>`;
  const drawing = parseScore(text);
  // The elements are listed here by reference, so what parsing has replaced is already listed as
  // its replacement.
  noteSource(drawing, { file: "score.svg", text });
  return mountScore(document.getElementById("scoreContainer")!, drawing);
}

test("a drawing runs nothing, however it asks for it", async () => {
  // The second link still counts as a javascript address, because browsers drop leading blanks and
  // inner tabs from one. The third is harmless when read and would get its address from the
  // animation.
  const drawing = mount(
    svg(`
      <script>ran.push("script")</script>
      <image href="data:none" onerror="ran.push('error')"/>
      <image href="data:none" onerror="&run;"/>
      <rect width="9" height="9"><set attributeName="x" to="1" onbegin="ran.push('begin')"/></rect>
      <a id="one" href="javascript:ran.push('link')"><rect width="9" height="9"/></a>
      <a id="two" xlink:href="&#10; java&#9;script:ran.push('hidden link')"><rect width="9" height="9"/></a>
      <a id="three" href="#"><rect width="9" height="9"/><set attributeName="href" to="javascript:ran.push('written')"/></a>
      ${html(`<img src="data:none" onerror="ran.push('html')"/><iframe srcdoc="&lt;script&gt;parent.ran.push('frame')&lt;/script&gt;"/>
        <object data="data:text/html,x"/><form action="javascript:ran.push('form')"/>`)}`),
  );
  // Failed images, frames and animations report later, and nothing signals that a handler stayed
  // silent, so only time can tell.
  await new Promise((resolve) => setTimeout(resolve, 200));
  for (const link of drawing.querySelectorAll("a")) link.dispatchEvent(new MouseEvent("click"));
  // A click on a javascript address runs it in a later task, not during the dispatch.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(ran).toEqual([]);
  expect(drawing.querySelectorAll("iframe, object, script, [action]")).toHaveLength(0);
});

// In the first case the parser itself adds the declared handler to an image that is written
// without one. In the second, the XHTML doctype makes "&sol;" known as a slash, which completes
// the namespace and turns the prefixed element into an HTML object.
test.each([
  [
    "in what its head declares",
    `<!DOCTYPE svg [<!ATTLIST image onerror CDATA "ran.push('declared')">]>`,
    `<image href="data:none"/>`,
  ],
  [
    "behind the names of signs, and an odd prefix",
    `<!DOCTYPE svg PUBLIC "-//W3C//DTD XHTML 1.0 Strict//EN" "">`,
    `<foreignObject><é:object xmlns:é="http://www.w3.org&sol;1999/xhtml" data="data:text/html,x"/></foreignObject>`,
  ],
])("nor does anything that it hides %s", async (_where, head, content) => {
  const drawing = mount(
    `${head}<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 100">${content}</svg>`,
  );
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(ran).toEqual([]);
  expect([...drawing.querySelectorAll("*")].map(({ localName }) => localName)).not.toContain("object");
});

test("no element of a drawing takes the place of the document's functions", () => {
  const drawing = mount(svg(html(`<img name="createElement" alt="a"/><form name="querySelector"/>`)));
  // Both elements stay and lose just their names, which would otherwise become properties of the
  // document and hide its methods.
  expect(drawing.querySelectorAll("img, form")).toHaveLength(2);
  expect(Object.getOwnPropertyNames(document)).not.toContain("createElement");
  expect(document.createElement("b").localName).toBe("b");
});

test("what composers draw stays, and each element keeps its place in the count", () => {
  const content = `<script/><a href="https://example.org"><text data-velmora="text('on = javascript')">on=1</text></a>
    <rect><animate attributeName="x" values="1;2"/></rect>${html("<b>bold</b><link rel='stylesheet' href='a.css'/>")}`;
  const drawing = mount(svg(content));
  expect(drawing.querySelector("a")?.getAttribute("href")).toBe("https://example.org");
  expect(drawing.querySelector("text")?.dataset["velmora"]).toBe("text('on = javascript')");
  expect(drawing.querySelectorAll("animate[values], b, foreignObject style")).toHaveLength(3);
  // The same text, read without any replacement, gives the expected order. One element dropped or
  // added would shift all that follow.
  const inFile = elementsOf(new DOMParser().parseFromString(svg(content), "image/svg+xml").documentElement);
  expect(sourceOf(drawing)?.elements.map(({ localName }) => localName)).toEqual(
    inFile.map(({ localName }) => localName.replace("script", "defs").replace("link", "style")),
  );
});

test("a shape from another file comes as a picture, too", async () => {
  const signs = svg(`<defs><linearGradient id="tone"><stop stop-color="#123456"/></linearGradient></defs>
    <g id="clef"><rect width="30" height="20" fill="url(#tone)" onclick="ran.push('click')"/></g>`);
  // A new response for each call, since a body can be read only once.
  vi.spyOn(window, "fetch").mockImplementation(async () => new Response(signs));
  const drawing = mount(
    svg(`<use id="here" x="5" xlink:href="signs.svg#clef"/><use href="signs.svg#clef"/>`),
  );
  const use = drawing.querySelector<SVGUseElement>("#here")!;
  await vi.waitFor(() => expect(use.getBBox().width).toBe(30));
  const rect = drawing.querySelector("rect")!;
  expect(rect.hasAttribute("onclick")).toBe(false);
  // Cuts "url(#x)" down to "#x", which serves as a selector whatever id the gradient has by now.
  expect(document.querySelector(rect.getAttribute("fill")!.slice(4, -1))?.localName).toBe("linearGradient");
  expect(drawing.querySelectorAll("rect")).toHaveLength(1);
});

test("its style sheets say nothing of the page around it, however they try", async () => {
  const hide = "{display:none}";
  const sheet = (rules: string) => `data:text/css,${encodeURIComponent(rules)}`;
  // If the "(" within the string counted as a bracket, the depth would still be 1 at the comma
  // before #two, the list would not be split, and body would go without its narrowing.
  const drawing = mount(
    svg(`<style>@import url("${sheet(`body ${hide} #one ${hide}`)}");
      body:not([lang="::"]) ${hide}
      body:not([lang="("]), #two ${hide}
      #here { fill: #123456; body:has(&amp;) ${hide} }</style>
      <g id="one"/><g id="two"/><g id="here"/>
      ${html(`<link rel="stylesheet" href="${sheet(`body ${hide} #three ${hide}`)}"/>`)}<g id="three"/>`),
  );
  const look = (id: string) => getComputedStyle(drawing.querySelector(`#${id}`)!);
  // The three hidden groups prove that the imported, inline and linked rules do apply, so body is
  // not spared merely because they were dropped.
  await vi.waitFor(() => {
    for (const id of ["one", "two", "three"]) expect(look(id).display, id).toBe("none");
  });
  expect(look("here").fill).toBe("rgb(18, 52, 86)");
  expect(getComputedStyle(document.body).display).toBe("block");
});
