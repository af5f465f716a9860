/**
 * Bars that do not fit their screen. Groups marked `data-overflow` move, as they are, into the panel of the
 * bar's "more" button: the highest number first, and back as soon as there is room.
 */
export function initTopbarOverflow(): void {
  for (const row of document.querySelectorAll<HTMLElement>(".bar-row")) {
    const more = row.querySelector<HTMLElement>(".bar-more");
    const panel = more?.querySelector<HTMLElement>(".bar-more-panel");
    if (more && panel) keepFitting(row, fitter(row, more, panel));
  }
}

function fitter(row: HTMLElement, more: HTMLElement, panel: HTMLElement): () => void {
  const groups = [...row.querySelectorAll<HTMLElement>("[data-overflow]")]
    .sort((one, other) => Number(other.dataset.overflow) - Number(one.dataset.overflow))
    .map((group) => {
      const place = document.createComment("");
      group.before(place);
      return { group, place };
    });
  return () => {
    for (const { group, place } of groups) place.after(group);
    more.classList.add("hidden");
    for (const { group } of groups) {
      if (row.scrollWidth <= row.clientWidth) return;
      if (group.offsetWidth === 0) continue;
      more.classList.remove("hidden");
      panel.prepend(group);
    }
  };
}

function keepFitting(row: HTMLElement, arrange: () => void): void {
  let fitted = "";
  const fitWhenChanged = () => {
    if (row.clientWidth === 0) return;
    // Moving a group takes the focus from its buttons, so it moves only when widths can have changed.
    const shape = shapeOf(row);
    if (shape === fitted) return;
    fitted = shape;
    arrange();
  };
  // Buttons appear with the module that answers them, clusters with a selection, names with the clients.
  new MutationObserver(fitWhenChanged).observe(row, {
    subtree: true,
    childList: true,
    attributeFilter: ["style", "data-needs"],
  });
  new ResizeObserver(fitWhenChanged).observe(row);
}

/** Changes whenever the row or something in it may have become wider or narrower. */
function shapeOf(row: HTMLElement): string {
  const parts = [...row.querySelectorAll<HTMLElement>("[data-overflow] *, #client-list, #page-select")];
  const shown = parts.map((part) => (part.dataset.needs || part.style.display === "none" ? 0 : 1));
  return `${row.clientWidth} ${shown.join("")} ${row.querySelector("#client-list")?.textContent?.length ?? 0}`;
}
