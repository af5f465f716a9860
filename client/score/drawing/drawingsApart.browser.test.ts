/*
 * Mounts drawings in a real browser and reads back what it computes for them: colours, sizes,
 * addresses and reported problems. The first two tests serve their files through a replaced
 * `fetch`, while the last one writes its file into a folder and opens that as the project.
 * Mounting is not awaited, although linked files arrive only later, so what depends on them is
 * polled for. Each test relies on the fresh containers and the project name set before it, since
 * the served addresses contain that name.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { localProjectFS } from "../../files/localProjectFS.ts";
import { geometry } from "../../state/geometry.ts";
import { project } from "../../state/project.ts";
import { mountPage } from "../../transport/pages/mountPage.ts";
import { preloadUseFolders, resetUseFolders } from "../macros/fragmentFolders.ts";
import { autoInjectUseBlocks } from "../macros/preProcessReuse.ts";
import { preloadReuseBlocksFromPages } from "../macros/reuseBlocks.ts";
import { mountScore, shapeScore } from "../mountScore.ts";
import { parseScore } from "../parseScore.ts";
import { takeProblems } from "../problems.ts";

beforeEach(() => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  project.currentProject = "piece";
  document.body.innerHTML = `<div id="scoreContainer"></div><div id="singlePage-content"></div>`;
});
afterEach(() => {
  vi.restoreAllMocks();
  resetUseFolders();
});

const root = (attributes: string, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" ${attributes}>${content}</svg>`;

/** As drawing programs write one, with the names that they give in every file. */
const drawn = (colour: string, content = "") =>
  root(
    `viewBox="0 0 100 100"`,
    `<style>.st0, text{fill:${colour};} .st1{fill:url(#SVGID_1_);} @media all { .st2{fill:${colour};} }
    @keyframes blink { to { color: ${colour}; } } .st0 { animation: 0s blink forwards; }</style>
    <linearGradient id="SVGID_1_"><stop style="stop-color:${colour}"/></linearGradient>
    <g id="reuse(${colour})" class="${colour}">
      <path class="st0"/><path class="st1"/><path class="st2"/><path id="track" fill="url('#SVGID_1_')"/>
      <text data-velmora="o2p(path:track)"><textPath href="#track"/></text>
      <clipPath id="SVGID_2_"><rect id="SVGID_3_" class="st0"/></clipPath>
      <g clip-path="url(#SVGID_2_)"><use xlink:href="#SVGID_3_"/></g>
    </g>${content}`,
  );

/** The colours that one sees, through gradients, clip paths and clones. */
function coloursIn(group: Element): Set<string> {
  // Takes the id from both `#a` and `url("#a")`. Where two drawings share an id, `getElementById`
  // answers the first in the document, so a later drawing would show the colour of an earlier one.
  const referred = (address: string) => document.getElementById(/#([^")]+)/.exec(address)?.[1] ?? "");
  const colours = [...group.querySelectorAll("path, text, use, [clip-path]")].map((shape) => {
    const { fill, clipPath, animationName, color } = getComputedStyle(shape);
    // The clone inside a "use" is out of reach of `querySelectorAll`, so the colour is read from
    // the element that it refers to.
    if (shape instanceof SVGUseElement) return getComputedStyle(referred(shape.href.baseVal)!).fill;
    // The animation lasts 0s and holds its last keyframe, so `color` ends up equal to `fill`. With
    // the `blink` of another drawing the two differ, and the text returned here matches no
    // expected colour.
    if (animationName !== "none" && color !== fill) return `${fill} turns ${color}`;
    if (clipPath !== "none") return getComputedStyle(referred(clipPath)!.firstElementChild!).fill;
    return fill.startsWith("url") ? getComputedStyle(referred(fill)!.firstElementChild!).stopColor : fill;
  });
  return new Set(colours);
}

function serve(files: Record<string, string>): void {
  vi.spyOn(window, "fetch").mockImplementation(async (address) => {
    // Files are looked up by the address as the caller wrote it, less the origin. Relative
    // addresses therefore need keys without a leading slash.
    const file = files[String(address).replace(location.origin, "")];
    return new Response(file, { status: file === undefined ? 404 : 200 });
  });
}

test("score, page, fragments and blocks keep their colours, whatever names they share", async () => {
  serve({
    "scores/piece/pages/": `<a href="menu.svg">`,
    "scores/piece/pages/menu.svg": drawn("green"),
    "/api/block-list/piece/parts": `{"files":["a.svg","b.svg"]}`,
    "/scores/piece/blocks/parts/a.svg": drawn("blue"),
    "/scores/piece/blocks/parts/b.svg": drawn("purple"),
  });
  await preloadReuseBlocksFromPages();
  const uses = [
    "use(path:parts)",
    "use(path:parts, index:1)",
    "use(path:parts)",
    "use(green)",
    "use(green)@self",
  ];
  const placeholders = uses.map((id) => `<rect id="${id}" width="9" height="9"/>`).join("");
  const score = mountScore(
    document.getElementById("scoreContainer")!,
    parseScore(drawn("red", `<g style="fill:gray">${placeholders}</g>`)),
  );
  // Injection below runs without waiting, so the blocks must be loaded before it.
  await preloadUseFolders(score);
  autoInjectUseBlocks(score);
  const page = mountPage(
    drawn("teal", `<g id="use(green)"/>`),
    "one",
    document.getElementById("singlePage-content")!,
  );
  autoInjectUseBlocks(page);

  const groups = [...document.querySelectorAll("g[class]")];
  // Each row is the class of a group followed by its distinct colours. A blue block that took its
  // gradient from the red score would have three entries instead of two and fail the comparison.
  const seen = groups.map((group) => [group.getAttribute("class"), ...coloursIn(group)]);
  const rgb = {
    red: "rgb(255, 0, 0)",
    blue: "rgb(0, 0, 255)",
    purple: "rgb(128, 0, 128)",
    green: "rgb(0, 128, 0)",
    teal: "rgb(0, 128, 128)",
  };
  const order = ["red", "blue", "purple", "blue", "green", "green", "teal", "green"] as const;
  expect(seen).toEqual(order.map((colour) => [colour, rgb[colour]]));
  // Cues know it by this name.
  expect(document.querySelectorAll("#track")).toHaveLength(order.length);
});

test("a drawing looks in the score as it does in its drawing program", async () => {
  // `.own` is red here and blue in the drawing's own style. Both rules weigh the same, so blue
  // wins only if this sheet is placed before the drawing's.
  serve({ "/scores/piece/look.css": "rect{stroke:red; fill:url(dots.svg#a)} .own{stroke:red}" });
  const text = `\uFEFF<?xml version="1.0"?><?xml-stylesheet type="text/css" href="look.css"?>
    <!DOCTYPE svg [<!ENTITY ns_svg "http://www.w3.org/2000/svg"><!ENTITY ns_ai "http://ns.adobe.com/AdobeIllustrator/10.0/">]>
    <svg xmlns="&ns_svg;" xmlns:i="&ns_ai;" width="600mm" height="100mm" style="fill-rule:evenodd;width:600mm">
      <style>.own{stroke:blue}</style>
      <switch><foreignObject requiredExtensions="&ns_ai;"/><g i:extraneous="self">
        <image href="Föto 1.png"/><image href="/shared/a.png"/><image href="data:image/png;base64,AA"/><rect class="own"/>
      </g></switch></svg>`;
  // A font on the page that the drawing must not inherit, as the computed font further down shows.
  document.body.style.font = "9px monospace";
  const score = mountScore(document.getElementById("scoreContainer")!, parseScore(text));
  shapeScore(score, "auto");
  const { width, height } = score.viewBox.baseVal;
  // At 96 pixels to 25.4 mm, 600 mm are 2267.7 pixels and 100 mm are 378.
  expect([width, height].map(Math.round)).toEqual([2268, 378]);
  expect(geometry.scoreWidth).toBe(600);
  expect(Array.from(score.querySelectorAll("image"), ({ href }) => href.baseVal)).toEqual([
    `${location.origin}/scores/piece/F%C3%B6to%201.png`,
    `${location.origin}/shared/a.png`,
    "data:image/png;base64,AA",
  ]);
  const { fillRule, fontSize, fontFamily, lineHeight } = getComputedStyle(score);
  expect([fillRule, fontSize, fontFamily, lineHeight]).toEqual(["evenodd", "16px", "sans-serif", "normal"]);
  const shape = score.querySelector("rect")!;
  // Waits until the linked sheet is in. Before that the stroke would be blue in any case, and the
  // next expectation would prove nothing about the order of the rules.
  await expect.poll(() => getComputedStyle(shape).fill).toContain("/scores/piece/dots.svg#a");
  expect(getComputedStyle(shape).stroke).toBe("rgb(0, 0, 255)");
});

test("a picture that lies where no browser may look is named", async () => {
  // The first name has to be decoded. The second is no valid escape, so `decodeURIComponent`
  // throws and the name is kept as written.
  const text = root(
    "",
    `<image href="file:///home/ada/W%C3%B6lfe.png"/><image href="100%.png"/><image href="data:,"/>`,
  );
  mountScore(document.getElementById("scoreContainer")!, parseScore(text));
  let named = "";
  // The two pictures may fail at different times, so the problems of all rounds are gathered.
  await vi.waitFor(() => {
    named += takeProblems().join();
    for (const name of ["Wölfe.png", "100%.png"]) expect(named).toContain(`“${name}”`);
  });
  expect(named).not.toContain("data:");
});

test("a picture beside a drawing is found in a folder on this machine, too", async () => {
  const files = await navigator.storage.getDirectory();
  const folder = await files.getDirectoryHandle("piece", { create: true });
  // Answers at once with a folder of the browser's own storage, where the real picker would wait
  // for a user.
  window.showDirectoryPicker = async () => folder;
  await localProjectFS.openLocalFolder();
  await localProjectFS.writeText("images/Föto 1.svg", root("", "<rect/>"));
  // The link escapes the "ö" but not the space, while the file was written under its plain name.
  const text = root("", `<image xlink:href="images/F%C3%B6to 1.svg"/>`);
  const score = mountScore(document.getElementById("scoreContainer")!, parseScore(text));
  const image = score.querySelector("image")!;
  await expect.poll(() => image.href.baseVal).toMatch(/^blob:/);
  expect(await (await fetch(image.href.baseVal)).text()).toContain("<rect/>");
  // The picture may fail at its first address before the file is found. That must not be reported,
  // since the link has changed by then.
  expect(takeProblems().join()).not.toContain("Föto 1.svg");
  localProjectFS.close();
});
