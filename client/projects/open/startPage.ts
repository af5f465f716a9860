/** Names that a page cue reads as one argument; anything else from an address could smuggle in a cue. */
const PLAIN_NAME = /^[A-Za-z0-9_.-]+$/;

export function isPageName(name: unknown): name is string {
  return typeof name === "string" && PLAIN_NAME.test(name);
}

/** The page that a project of pages begins with: the first wish that it has, else its first page. */
export function chooseStartPage(wishes: readonly unknown[], pages: readonly string[]): string {
  const names = [...wishes, "home"].filter(isPageName);
  return names.find((name) => pages.includes(name)) ?? pages[0] ?? names[0]!;
}
