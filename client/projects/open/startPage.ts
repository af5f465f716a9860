const PLAIN_NAME = /^[A-Za-z0-9_.-]+$/;

/** The page as its project lists it, if it does. Some systems write "ö" as two characters. */
export function findPage(name: unknown, pages: readonly string[]): string | undefined {
  if (typeof name !== "string") return undefined;
  return pages.find((page) => page.normalize() === name.normalize());
}

/** Finds a page by its name. A plain name is believed: a listing can fail, and scripts hide pages from it. */
export function readPageName(name: unknown, pages: readonly string[]): string | undefined {
  return findPage(name, pages) ?? (typeof name === "string" && PLAIN_NAME.test(name) ? name : undefined);
}

/** The page that a project of pages begins with: the first wish that it has, else its first page. */
export function chooseStartPage(wishes: readonly unknown[], pages: readonly string[]): string {
  const first = (read: typeof findPage) =>
    [...wishes, "home"].map((wish) => read(wish, pages)).find((page) => page !== undefined);
  return first(findPage) ?? pages[0] ?? first(readPageName) ?? "home";
}
