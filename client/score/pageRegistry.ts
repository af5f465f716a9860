import { publish, publishFields, publishState } from "../core/pageGlobals.ts";
import { fetchFresh, getPagesBase, svgNamesIn } from "../files/pageFiles.ts";
import { project } from "../state/project.ts";

/** Page name to the address of its file, in the order of the menu: whole numbers first, then as listed. */
export type PageRegistry = Readonly<Record<string, string>>;

/** Lists that a project script may set to choose which pages the menu offers. */
const choice: { pageInclude: unknown; pageExclude: unknown } = {
  pageInclude: undefined,
  pageExclude: undefined,
};

let registry: PageRegistry | undefined;
/** All names that have a file, whatever the menu offers; null until the first listing has arrived. */
let there: ReadonlySet<string> | null = null;

/** Before the pages are listed, any may be there. */
export const mayPageBeThere = (name: string): boolean => there?.has(name) ?? true;

/** Undefined until the first listing has arrived. */
export function pageRegistry(): PageRegistry | undefined {
  return registry;
}

/** Lists the project's pages anew; what was known stays when the listing fails. */
export async function buildPageRegistryFromDirIndex(projectName = project.currentProject): Promise<void> {
  const base = getPagesBase();
  try {
    const files = await listPageFiles(base, projectName);
    // Another project was opened meanwhile, and its pages are not these.
    if (base !== getPagesBase()) return;
    const pages: Record<string, string> = Object.create(null);
    for (const file of files) {
      const name = file.replace(/\.svg$/i, "");
      if (isChosen(name)) pages[name] = base + encodeURIComponent(file);
    }
    registry = pages;
    there = new Set(files.map((file) => file.replace(/\.svg$/i, "")));
    if (files.length === 0) console.log("[allPages] no pages in this project");
    else console.log("[allPages] ✓ pageRegistry:", Object.keys(pages));
  } catch (error) {
    console.warn("[allPages] ❌ Failed to build pageRegistry:", error);
  }
}

/** The project's page files in order: from the server's own list, else from the folder's listing. */
export async function listPageFiles(base: string, projectName: string | undefined): Promise<string[]> {
  if (projectName) {
    try {
      const response = await fetchFresh(`/api/project/${encodeURIComponent(projectName)}/pages`);
      const answer: unknown = await response.json();
      if (isPageList(answer)) return answer.pages.map((name) => `${name}.svg`);
    } catch {
      // The folder's own listing is asked instead.
    }
  }
  const listing = await fetchFresh(base);
  if (listing.ok) return svgNamesIn(await listing.text());
  console.warn(`[allPages] ⚠ Cannot read directory index at ${base}`);
  return [];
}

function isPageList(answer: unknown): answer is { readonly pages: readonly unknown[] } {
  return (
    typeof answer === "object" &&
    answer !== null &&
    "ok" in answer &&
    answer.ok === true &&
    "pages" in answer &&
    Array.isArray(answer.pages)
  );
}

function isChosen(name: string): boolean {
  const { pageInclude, pageExclude } = choice;
  if (Array.isArray(pageInclude) && !pageInclude.includes(name)) return false;
  if (!Array.isArray(pageExclude)) return true;
  return !pageExclude.some((expression: unknown) => {
    if (!(expression instanceof RegExp))
      throw new TypeError("pageExclude holds something else than expressions");
    // Unlike `test`, a search does not go on where the last one ended.
    return name.search(expression) >= 0;
  });
}

publish({ buildPageRegistryFromDirIndex });
publishFields(choice, "pageInclude", "pageExclude");
publishState<{ pageRegistry: PageRegistry | undefined }>({ pageRegistry: { get: () => registry } });
