const holds = new Set<() => boolean>();

/** Something is on this page and nowhere else yet: the browser asks before the page goes, until the answer is called. */
export function holdPage(isNeeded = () => true): () => void {
  holds.add(isNeeded);
  return () => void holds.delete(isNeeded);
}

export const isPageHeld = (): boolean => [...holds].some((isNeeded) => isNeeded());

addEventListener("beforeunload", (event) => {
  if (!isPageHeld()) return;
  event.preventDefault();
  // Older browsers go by this.
  event.returnValue = true;
});
