/**
 * The drawing stands first in the page, so an element of it that bears the id of a button or a bar would be
 * found in its place. The composer is told which ids to change.
 */
export function warnOfReservedIds(drawing: Element): void {
  const pageIds = new Set<string>();
  // What a score or a page brought along does not count: it goes before the drawing comes.
  const ownElements = "[id]:not(#scoreContainer *, #singlePage-content *)";
  for (const { id } of document.querySelectorAll(ownElements)) pageIds.add(id);
  const taken = [...drawing.querySelectorAll("[id]")].map(({ id }) => id).filter((id) => pageIds.has(id));
  if (taken.length > 0)
    console.warn("[score] These ids belong to the page; rename them in the drawing:", taken);
}
