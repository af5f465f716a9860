/*
 * These tests run the replacement of "use(…)" placeholders in a real document, where boxes can be
 * measured. Blocks come either from the mounted drawing or from stubbed pages, folder files from a
 * stubbed listing, and autoInjectUseBlocks then swaps them in synchronously, so loading has to be
 * awaited first. Registered blocks live in module state that the hooks here do not reset, so each
 * test picks block names of its own. The last test covers the page registry, which reads its
 * listing through the same fetch stub.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { project } from "../../state/project.ts";
import { shapeNamed } from "../drawnName.ts";
import { buildPageRegistryFromDirIndex, pageRegistry } from "../pageRegistry.ts";
import { preloadUseFolders, resetUseFolders } from "./fragmentFolders.ts";
import { autoInjectUseBlocks } from "./preProcessReuse.ts";
import { preloadReuseBlocksFromPages, registerReuseBlocks } from "./reuseBlocks.ts";

beforeEach(() => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  // The space in the name makes the tests notice an address whose project part is not encoded as
  // "my%20piece".
  project.currentProject = "my piece";
});
afterEach(() => {
  vi.restoreAllMocks();
  resetUseFolders();
});

function mount(content: string): SVGSVGElement {
  // The viewBox matches the width and height, so one drawing unit is one CSS pixel and placeOf can
  // compare measured boxes with drawn coordinates.
  document.body.innerHTML = `<svg viewBox="0 0 800 600" width="800" height="600">${content}</svg>`;
  return document.querySelector("svg")!;
}

function inject(content: string): SVGSVGElement {
  const root = mount(content);
  // Registering comes first, because a placeholder whose block is unknown is removed rather than
  // kept for later.
  registerReuseBlocks(root);
  autoInjectUseBlocks(root);
  return root;
}

/** Answers requests from a table of addresses; a text is a file, anything else JSON. */
function serve(files: Record<string, unknown>): string[] {
  // The caller holds this same array, so it goes on filling with each request made after serve has
  // returned.
  const asked: string[] = [];
  vi.spyOn(window, "fetch").mockImplementation(async (address) => {
    asked.push(String(address));
    const file = files[String(address)];
    if (file === undefined) return new Response("", { status: 404 });
    return new Response(typeof file === "string" ? file : JSON.stringify(file));
  });
  return asked;
}

const svg = (content: string, attributes = "") =>
  `<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${content}</svg>`;

/** Left, top and width of what is drawn, in the drawing's own units. */
function placeOf(selector: string): number[] {
  const box = document.querySelector(selector)!.getBoundingClientRect();
  // Subtracting the root's own corner keeps the page's margins out of the result.
  const origin = document.querySelector("svg")!.getBoundingClientRect();
  return [box.x - origin.x, box.y - origin.y, box.width].map(Math.round);
}

test("a block is shown where it was drawn, or fitted into its placeholder", () => {
  // In "a" the block keeps its drawn place, since "left" is not "self": 100 + 5 + 90 + 10 = 205
  // across and 90 + 20 = 110 down. In "b" the empty group has no size, so the block only moves to
  // 300, 200. In "c" a 50 by 50 block meets a 200 by 100 box, and the smaller ratio, 2, makes it
  // 100 wide.
  inject(`
    <g id="reuse(menu)-3" transform="translate(5 0)"><g transform="translate(90 90)"><rect id="r" x="10" y="20" width="50" height="50"/></g></g>
    <g class="a" transform="translate(100 0)"><rect id="use(menu)@left" width="9" height="9"/></g>
    <g class="b" transform="translate(300 200)"><g id="use( menu )@self"/></g>
    <g class="c"><rect id="use(menu)@self" x="400" y="300" width="200" height="100"/></g>
    <g class="d"><rect id="use(nothere)"/><rect id="use(menu)-2"/></g>`);
  expect([".a rect", ".b rect", ".c rect"].map(placeOf)).toEqual([
    [205, 110, 50],
    [300, 200, 50],
    [400, 300, 100],
  ]);
  // The endings are seeded from the id, so the three copies would start with the same one;
  // uniqueReuseId draws again while the document already holds the result.
  const copies = Array.from(document.querySelectorAll("[id*='__']"), ({ id }) => id);
  expect(copies).toHaveLength(3);
  expect(new Set(copies).size).toBe(3);
  for (const id of copies) expect(id).toMatch(/^reuse\(menu\)-3__[0-9a-z]{6}$/);
  // The unknown block's placeholder is gone, while "use(menu)-2" stays because nothing may follow
  // the bracket except an "@" part.
  expect(Array.from(document.querySelectorAll(".d > *"), ({ id }) => id)).toEqual(["use(menu)-2"]);
  expect(console.warn).toHaveBeenCalledWith('[reuse] missing block "nothere"');
});

test("what a block's shapes name is found in their own copy first, and in the score where the block has none", () => {
  inject(`<path id="track"/><path id="shore"/>
    <g id="reuse(boat)"><path id="track"/><rect id="hull"/><path data-name="wave" id="path12"/></g>
    <g id="use(boat)"/><g id="use(boat)"/>`);
  // The original group matches this selector along with its two copies, which makes three.
  const copies = [...document.querySelectorAll("[id^='reuse(']")];
  expect(copies).toHaveLength(3);
  for (const copy of copies) {
    const hull = copy.querySelector("#hull");
    expect(shapeNamed(hull, "track")!.parentElement).toBe(copy);
    // This shape is found by its data-name, although its id is "path12".
    expect(shapeNamed(hull, "wave")!.parentElement).toBe(copy);
    expect(shapeNamed(hull, "shore")!.parentElement).toBe(document.querySelector("svg"));
  }
});

test("blocks come from every page, without their scripts, and only pages that hold some are parsed", async () => {
  // The spy has no implementation of its own, so the real parser still runs and is merely counted.
  const parse = vi.spyOn(DOMParser.prototype, "parseFromString");
  // Of the four pages, "plain.SVG" lacks the word "reuse" and is not parsed, and "gone.svg"
  // answers 404 and costs only its own blocks. That leaves two parses.
  serve({
    "scores/my%20piece/pages/": `<a href="a%20b.svg">a</a> <a href="/x/plain.SVG">b</a> <a href="late.svg">c</a> <a href="gone.svg">d</a>`,
    "scores/my%20piece/pages/a%20b.svg": svg(
      `<g id="reuse(nav)"><script>window.ran = 1</script><a href="java&#10;script:x()" onclick="x()"><circle r="1"/></a></g>`,
    ),
    "scores/my%20piece/pages/plain.SVG": svg("<rect/>"),
    "scores/my%20piece/pages/late.svg": svg(`<g id="reuse_as_typed_"/>`),
  });
  await preloadReuseBlocksFromPages();
  expect(parse).toHaveBeenCalledTimes(2);
  const root = inject(`<g id="use(nav)"/><g id="use(as_typed)"/>`);
  const [copy, typed] = [root.firstElementChild!, root.lastElementChild!];
  expect(typed.id).toMatch(/^reuse\(as_typed\)__/);
  expect(copy.getAttribute("data-reuse-source")).toBe("scores/my%20piece/pages/a%20b.svg");
  // The script, the click handler and the script address are gone, the last although a line break
  // splits its scheme, which browsers ignore in addresses.
  expect(copy.innerHTML).toBe(`<defs></defs><a><circle r="1"></circle></a>`);
});

test("a folder's files fill their placeholders in turn, counting those that can be read", async () => {
  // The second file leaves a group open and is not well-formed, so the readable ones are "1.svg"
  // and "3.svg", and index 1 means "3.svg".
  const asked = serve({
    "/api/block-list/my%20piece/soft/gestures": { files: ["1.svg", "2 broken.svg", "3.svg"] },
    "/scores/my%20piece/blocks/soft/gestures/1.svg": svg("<circle r='9'/>", `width="100" height="50"`),
    "/scores/my%20piece/blocks/soft/gestures/2%20broken.svg": "<svg><g></svg>",
    "/scores/my%20piece/blocks/soft/gestures/3.svg": svg(
      `<rect data-velmora="scale(2)"/>`,
      `viewBox="0 0 1 1"`,
    ),
  });
  const root = mount(`
    <rect id="use(path:soft/gestures, index:Pseq([0,1],inf))@self" x="10" y="20" width="300" height="200"/>
    <rect id="use(path:soft/gestures, index:Pseq([0,1],inf))" width="3" height="2"/>
    <rect id="use(path:nowhere)"/><rect id="use(path:'../pages')"/>`);
  await preloadUseFolders(root);
  autoInjectUseBlocks(root);
  const [first, second, ...left] = root.children;
  // The file has no viewBox, so its width and height of 100 by 50 supply one, while position and
  // size come from the placeholder.
  expect(
    ["data-use-file", "viewBox", "x", "y", "width", "height"].map((name) => first!.getAttribute(name)),
  ).toEqual(["1.svg", "0 0 100 50", "10", "20", "300", "200"]);
  expect(first!.id).toMatch(/^usefrag-soft-gestures__[0-9a-z]{6}$/);
  expect(second!.querySelector("[data-velmora]")).not.toBeNull();
  // Unlike a placeholder for a missing block, one whose folder gives no file stays in the drawing.
  expect(left.map(({ id }) => id)).toEqual(["use(path:nowhere)", "use(path:'../pages')"]);
  expect(console.warn).toHaveBeenCalledWith("[use] could not list blocks/nowhere: HTTP 404");
  expect(asked.filter((address) => address.includes(".."))).toEqual([]);
});

test("the pages of the project are registered in menu order, and a failed listing loses nothing", async () => {
  serve({ "/api/project/my%20piece/pages": { ok: true, pages: ["home", "10", "_sketch", "2", "a#b"] } });
  Object.assign(window, { pageExclude: [/^_/g] });
  await buildPageRegistryFromDirIndex();
  // Object.entries lists integer-like keys first and ascending, so "2" and "10" lead; the "#" must
  // be encoded or it would start a fragment.
  expect(Object.entries(pageRegistry()!)).toEqual([
    ["2", "scores/my%20piece/pages/2.svg"],
    ["10", "scores/my%20piece/pages/10.svg"],
    ["home", "scores/my%20piece/pages/home.svg"],
    ["a#b", "scores/my%20piece/pages/a%23b.svg"],
  ]);
  vi.mocked(window.fetch).mockRejectedValue(new TypeError("Failed to fetch"));
  await buildPageRegistryFromDirIndex();
  expect(Object.keys(pageRegistry()!)).toHaveLength(4);
  // Restoring the mocks does not undo a plain assignment to window, so the pattern is cleared by
  // hand.
  Object.assign(window, { pageExclude: undefined });
});
