/** What the help site and its mirror share: the files beside the pages, the order of the pages, and the cues in them. */
import { IdAttributePlugin } from "@11ty/eleventy";
import { checkPages } from "./checkPages.js";
import { checkParameters } from "./checkParameters.js";
import { CUE_KINDS, getEasing } from "./cueLanguage.js";
import { drawCue, examplesIn } from "./drawCue.js";
import { writeShortcut } from "./pageActions.js";
import { drawSign } from "./pageSigns.js";
import { searchIndex } from "./searchIndex.js";

export function helpPages(site) {
  site.addPlugin(checkPages);
  site.addPlugin(checkParameters);
  site.addPlugin(searchIndex);
  // Pages lead to headings of each other.
  site.addPlugin(IdAttributePlugin);
  for (const files of [
    "src/style.css",
    "src/cheatsheet.css",
    "src/cheatsheet-session.css",
    "src/img",
    "src/favicon.svg",
    "src/**/*.zip",
    "src/**/*.scd",
    "src/**/*.pd",
  ])
    site.addPassthroughCopy(files);

  site.addGlobalData("cueKinds", CUE_KINDS);
  site.addFilter("ofGroup", (pages, group) =>
    pages.filter(({ data }) => data.group === group).sort((one, other) => one.data.order - other.data.order),
  );
  site.addFilter("withSummary", (pages) => pages.filter(({ data }) => data.summary));
  site.addFilter("without", (parameters, others) =>
    Object.fromEntries(Object.entries(parameters).filter(([name]) => !(name in others))),
  );
  // For the cue editor: what the page of a cue says in short.
  site.addFilter("forCueEditor", (pages, shared) => {
    const help = { pages: {} };
    for (const { url, data, rawInput } of pages) {
      const { summary = "", parameters = {}, shares } = data;
      const names = Object.keys({ ...parameters, ...shared[shares] });
      const [, page] = /^\/cues\/(\w+)\/$/.exec(url) ?? [];
      const [example = ""] = examplesIn(rawInput);
      if (page) help.pages[page] = { summary, example, takesUid: names.includes("uid") };
    }
    return help;
  });
  site.addFilter("examples", examplesIn);

  site.addFilter("curve", drawCurve);
  site.addShortcode("sign", drawSign);
  site.addShortcode("shortcut", writeShortcut);

  let markdown;
  site.addFilter("inline", (text) => markdown.renderInline(text));
  site.amendLibrary("md", (library) => {
    markdown = library;
    const { fence } = markdown.renderer.rules;
    markdown.renderer.rules.fence = (tokens, index, options, page, renderer) =>
      tokens[index].info === "cue"
        ? drawCue(tokens[index].content, page)
        : fence(tokens, index, options, page, renderer);
  });
}

/** The way of a movement over its time, as the data of an SVG path in a square of 100 units. */
function drawCurve(ease) {
  const way = getEasing(ease);
  const points = Array.from({ length: 61 }, (_, at) => [at / 0.6, 100 - 100 * way(at / 60)]);
  return `M${points.map((point) => point.map((place) => place.toFixed(1)).join(" ")).join("L")}`;
}
