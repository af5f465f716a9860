import { closeDropdowns } from "../ui/dropdowns.ts";

/**
 * Bars that do not fit their screen. Groups and buttons marked `data-overflow` move, as they are, into the panel
 * of the bar's "more" button: the highest number first, equal numbers together, and back as soon as there is room.
 */
export function initTopbarOverflow(): void {
  for (const row of document.querySelectorAll<HTMLElement>(".bar-row")) {
    const more = row.querySelector<HTMLElement>(".bar-more");
    const panel = more?.querySelector<HTMLElement>(".bar-more-panel");
    if (!more || !panel) continue;
    keepFitting(row, fitter(row, more, panel));
    // What it opens would lie under the panel. The speed is changed by many presses.
    panel.addEventListener("click", ({ target }) => {
      const pressed = target instanceof Element && target.closest("button");
      if (pressed && !pressed.closest(".bar-group--speed")) closeDropdowns();
    });
  }
}

function fitter(row: HTMLElement, more: HTMLElement, panel: HTMLElement): () => void {
  const movable = [...row.querySelectorAll<HTMLElement>("[data-overflow]")]
    .sort((one, other) => Number(one.dataset.overflow) - Number(other.dataset.overflow))
    .reverse()
    .map((part) => {
      const place = document.createComment("");
      part.before(place);
      return { part, place, rank: part.dataset.overflow };
    });
  return () => {
    for (const { part, place } of movable) place.after(part);
    more.classList.add("hidden");
    let moving: string | undefined;
    for (const { part, rank } of movable) {
      if (rank !== moving && row.scrollWidth <= row.clientWidth) return;
      if (part.offsetWidth === 0) continue;
      moving = rank;
      more.classList.remove("hidden");
      panel.prepend(part);
    }
  };
}

function keepFitting(row: HTMLElement, arrange: () => void): void {
  const parts = [...row.querySelectorAll<HTMLElement>("#client-list, button, input, select, span")];
  // What gives way to its neighbours is no reason to move them: it counts as shown or not.
  const widths = () =>
    parts.map((part) => (part.matches("select") ? Math.sign(part.offsetWidth) : part.offsetWidth)).join(" ");
  let fitted = "";
  const sizes = new ResizeObserver(() => {
    if (row.clientWidth === 0 || `${row.clientWidth} ${widths()}` === fitted) return;
    const inHand = document.activeElement;
    arrange();
    if (inHand instanceof HTMLElement && row.contains(inHand)) inHand.focus();
    fitted = `${row.clientWidth} ${widths()}`;
  });
  // Buttons appear with the module that answers them, larger ones with the styles for fingers, names with clients.
  for (const part of [row, ...parts]) sizes.observe(part);
}
