/*
 * Opens and closes the popup of places to jump to, and fills in its list of markers. The list is
 * built anew at each opening, so it shows the markers of that moment. A click on a marker jumps
 * there and closes the popup.
 */
import { publish } from "../../core/pageGlobals.ts";
import { marks } from "../../state/rehearsalMarks.ts";
import {
  explainNoMarks,
  getUnifiedNavPoints,
  jumpToRehearsalMark,
  type NavPoint,
} from "../../transport/jumps/transportNav.ts";
import { element } from "../../ui/element.ts";
import { isPopupOpen, showPopup } from "../../ui/popups.ts";

/** The places of the score to jump to: its rehearsal marks, and the markers that performers have dropped. */
const POPUP = "rehearsal-popup";
const CLOSE = "rehearsal-close-button";

export function toggleRehearsalPopup(): void {
  if (isPopupOpen(POPUP)) closeRehearsalPopup();
  else openRehearsalPopup();
}

/** Where there is nowhere to jump to, it stays closed and says so. */
function openRehearsalPopup(): void {
  const popup = document.getElementById(POPUP);
  // Only markers get buttons here; the marks are counted on their own below.
  const markers = getUnifiedNavPoints().filter(({ source }) => source === "marker");
  if (!popup) return;
  if (marks.sortedMarks.length === 0 && markers.length === 0) {
    explainNoMarks();
    return;
  }
  // Removed first, or each opening would add another list.
  popup.querySelector(".marker-nav-section")?.remove();
  // Without a close button this gets null and appends at the end; otherwise the button must be a
  // direct child of the popup, or the call throws.
  if (markers.length > 0) popup.insertBefore(markersSection(markers), document.getElementById(CLOSE));
  showPopup(POPUP, true);
  // After showing, since a hidden button cannot take the focus.
  popup.querySelector<HTMLElement>(".rehearsal-popup-btn")?.focus();
}

function closeRehearsalPopup(): void {
  showPopup(POPUP, false);
}

function markersSection(markers: readonly NavPoint[]): HTMLElement {
  return element(
    "div",
    { class: "marker-nav-section" },
    element("h3", { class: "marker-nav-heading" }, "Markers"),
    element("div", { class: "marker-nav-buttons" }, ...markers.map(markerButton)),
  );
}

function markerButton({ name }: NavPoint): HTMLElement {
  const button = element(
    "button",
    {
      type: "button",
      class: "rehearsal-popup-btn marker-nav-btn",
      title: `Jump to marker "${name}"`,
    },
    name,
  );
  button.addEventListener("click", () => {
    jumpToRehearsalMark(name);
    closeRehearsalPopup();
  });
  return button;
}

document.getElementById(CLOSE)?.addEventListener("click", closeRehearsalPopup);
publish({ openRehearsalPopup, closeRehearsalPopup, toggleRehearsalPopup });
