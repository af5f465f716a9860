/** The organisation site's first page, around the help pages of the mirror. */
import { checkPages } from "./checkPages.js";
import findPackages from "./landing/_data/packages.js";

export default function (site) {
  site.addPlugin(checkPages);
  site.addPassthroughCopy({
    "landing/landing.css": "landing.css",
    "landing/*.png": ".",
    ...Object.fromEntries(findPackages().map((name) => [`../../dist/${name}`, `builds/${name}`])),
  });
}

export const config = {
  dir: { input: "landing", includes: "../src/_includes", output: "../../tarnik_docs" },
  pathPrefix: "/",
  markdownTemplateEngine: "njk",
  htmlTemplateEngine: "njk",
};
