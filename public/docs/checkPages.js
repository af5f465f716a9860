/** Nothing built leads nowhere: a link to a page, a place or a file that isn't there fails the build. */
import { existsSync } from "node:fs";
import { join } from "node:path";

export function checkPages(site) {
  let settings;
  site.on("eleventy.config", (all) => {
    settings = all;
  });
  site.on("eleventy.after", ({ results, directories }) => {
    const pages = new Map(results.map(({ url, content }) => [url, content]));
    const { pathPrefix } = settings.getConfig();
    const faults = findFaults(pages, pathPrefix, (path) => existsSync(join(directories.output, path)));
    if (faults.length > 0) throw new Error(faults.join("\n"));
  });
}

/** `pages` holds the markup of each by its address in the site, which stands under `prefix` on its server. */
export function findFaults(pages, prefix, isFile) {
  return [...pages].flatMap(([url, markup]) => {
    const here = new URL(prefix.slice(0, -1) + url, SERVER);
    return [...markup.matchAll(/<(\w+)\b[^>]*?\s(?:href|src)="([^"]*)"/g)].flatMap(([, tag, address]) => {
      const fault = faultOf(new URL(address, here), tag);
      return fault ? [`${url} ${fault}: ${address}`] : [];
    });
  });

  function faultOf({ origin, pathname, hash }, tag) {
    // Who reads on may be sent elsewhere. The page itself has to be whole without the internet.
    if (origin !== SERVER) return tag === "a" ? null : "fetches from elsewhere";
    if (!pathname.startsWith(prefix)) return "leads out of the site";
    const path = decodeURIComponent(pathname.slice(prefix.length - 1));
    const page = pages.get(path);
    if (page === undefined && !isFile(path.replace(/\/$/, "/index.html"))) return "leads nowhere";
    const isThere = !hash || !page || page.includes(`id="${decodeURIComponent(hash.slice(1))}"`);
    return isThere ? null : "leads to no such place";
  }
}

const SERVER = "http://site.invalid";
