import { later } from "../../core/happening.ts";
import type { PagePattern } from "../../parser/ast.ts";
import { buildPageRegistryFromDirIndex, mayPageBeThere } from "../../score/pageRegistry.ts";
import { noteProblem } from "../../score/problems.ts";
import { onProject } from "../../state/projectLife.ts";
import { pagesNamedIn } from "../../transport/pages/pagePattern.ts";

/** Named by cues that were read before the pages were listed; null since then. */
let awaited: Set<string> | null = new Set();

/** Tells the composer, as the score opens, which pages its cues will not find. */
export function notePagesNamed(pattern: PagePattern): void {
  for (const page of pagesNamedIn(pattern)) {
    if (awaited) awaited.add(page);
    else if (!mayPageBeThere(page)) tellMissing(page);
  }
}

/**
 * Where all pages are missing, looks for them once more before the room goes there; null where it can go at once. It would
 * keep pages that nobody can open, and lead everybody there who comes later.
 */
export function lookForMissing(pattern: PagePattern, go: () => unknown): Promise<unknown> | null {
  if (!areAllMissing(pattern)) return null;
  const goOn = later(go, 0);
  return findPages(pattern).then((isAny) => isAny && goOn());
}

/** Whether any of the pages can be shown. One may have been drawn since they were listed. */
async function findPages(pattern: PagePattern): Promise<boolean> {
  await buildPageRegistryFromDirIndex();
  if (!areAllMissing(pattern)) return true;
  for (const page of pagesNamedIn(pattern)) tellMissing(page);
  return false;
}

function areAllMissing(pattern: PagePattern): boolean {
  const named = pagesNamedIn(pattern);
  return named.length > 0 && !named.some(mayPageBeThere);
}

function tellMissing(page: string): void {
  noteProblem(`pages/${page}`, `the page “${page}” is missing, or cannot be read.`);
}

onProject("opening", () => {
  awaited = new Set();
});
onProject("playable", () => {
  const named = awaited;
  awaited = null;
  for (const page of named ?? []) if (!mayPageBeThere(page)) tellMissing(page);
});
