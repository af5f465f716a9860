/** The help site as the server shows it, under "/velmora/docs/". */
import { helpPages } from "./helpPages.js";
import { mdLinks } from "./mdLinks.js";

export default function (site) {
  site.addPlugin(helpPages);
  site.addPassthroughCopy({ "src/screenshots": "screenshots" });
  site.addTransform("mdLinks", function (content) {
    return mdLinks(content, this.page.outputPath);
  });
}

export const config = {
  dir: { input: "src", includes: "_includes", output: "site" },
  pathPrefix: "/velmora/docs/",
  markdownTemplateEngine: "njk",
  htmlTemplateEngine: "njk",
};
