/** What the help site and its mirror share: the files beside the pages, the order of the pages, and the cues in them. */
import { checkPages } from "./checkPages.js";
import { CUE_KINDS } from "./cueLanguage.js";
import { drawCue } from "./drawCue.js";

export function helpPages(site) {
  site.addPlugin(checkPages);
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
  site.addFilter("examples", (source) =>
    Array.from(source.matchAll(/^```cue\n([\s\S]*?)\n```$/gm), ([, cues]) => cues),
  );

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
