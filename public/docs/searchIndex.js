/** What the search field of the pages looks through: their text, cut at the headings, so that it leads to the place. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";

export function searchIndex(site) {
  site.on("eleventy.after", ({ results, directories }) => {
    const places = results.flatMap(({ url, content }) => placesOf(url, content));
    writeFileSync(join(directories.output, "search.json"), JSON.stringify(places));
  });
}

/** Sheets repeat what stands on the pages, and have no `main`. */
export function placesOf(url, markup) {
  const [, body] = /<main [^>]*>([\s\S]*)<\/main>/.exec(markup) ?? [];
  const [, title = ""] = /<h1[^>]*>(.*?)<\/h1>/.exec(body ?? "") ?? [];
  const [, words = ""] = /<meta name="keywords" content="([^"]*)"/.exec(markup) ?? [];
  return (body ?? "").split(/(?=<h2 )/).map((part) => {
    const [, id, heading = ""] = /^<h2 id="([^"]*)"[^>]*>(.*?)<\/h2>/.exec(part) ?? [];
    const text = plain(part.replace(/^<h2[\s\S]*?<\/h2>|<h1[\s\S]*?<\/h1>|<svg[\s\S]*?<\/svg>/g, ""));
    return {
      address: url.slice(1) + (id ? `#${id}` : ""),
      title: plain(title),
      heading: plain(heading),
      text,
      words: heading ? "" : words,
    };
  });
}

const SIGNS = { amp: "&", lt: "<", gt: ">", quot: '"', "#39": "'" };

function plain(markup) {
  return markup
    .replace(/<\/?(?:p|li|td|th|tr|pre|summary|h\d)\b[^>]*>/g, " ")
    .replace(/<[^>]*>/g, "")
    .replace(/&(#?\w+);/g, (written, name) => SIGNS[name] ?? written)
    .replace(/\s+/g, " ")
    .trim();
}
