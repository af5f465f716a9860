/** The same pages for the organisation's site, where they stand under "/docs/". */
import { helpPages } from "./helpPages.js";

export default function (site) {
  site.addPlugin(helpPages);
  site.addPassthroughCopy("src/**/*.maxpat");
}

export const config = {
  dir: { input: "src", includes: "_includes", output: "../../tarnik_docs/docs" },
  pathPrefix: "/docs/",
  markdownTemplateEngine: "njk",
  htmlTemplateEngine: "njk",
};
