import { plainId } from "../../parser/speltNames.ts";
import { drawnNameOf } from "../../score/drawnName.ts";
import { isPlaceless } from "../../score/isRendered.ts";
import { MARKS } from "../../score/movesAll.ts";
import { notePlaceless } from "../../score/problems.ts";
import { playedSpanOf } from "../../score/worldCoords.ts";
import { marks, type RehearsalMark } from "../../state/rehearsalMarks.ts";
import { unitsBetween } from "../../state/scoreDirection.ts";
import { element } from "../../ui/element.ts";
import { showPopup } from "../../ui/popups.ts";
import { jumpTo } from "../playback.ts";

/** A mark is any drawn element called `rehearsal_B` or `rehearsal(B)`. */
const MARK_NAME = /^rehearsal(?:_(.+)|\((.+?)\).*)$/;

/** Finds the marks that a score shows, and gives each a button in the list of marks. */
export function readRehearsalMarks(drawing: Element): void {
  const found = new Map<string, RehearsalMark>();
  for (const drawn of drawing.querySelectorAll(MARKS)) {
    const [, plain, bracketed] =
      MARK_NAME.exec(plainId(drawn.id)) ?? MARK_NAME.exec(drawnNameOf(drawn)) ?? [];
    const name = (plain ?? bracketed)?.trim();
    if (!name || found.has(name)) continue;
    const span = playedSpanOf(drawn);
    if (span) found.set(name, { x: span.from });
    else if (isPlaceless(drawn)) notePlaceless(drawn, drawnNameOf(drawn));
  }
  const sorted = [...found].sort(([, a], [, b]) => unitsBetween(b.x, a.x));
  marks.rehearsalMarks = Object.assign(Object.create(null), Object.fromEntries(found));
  marks.sortedMarks = sorted.map(([name]) => name);
  document.getElementById("rehearsal-mark-container")?.replaceChildren(...sorted.map(buttonFor));
}

function buttonFor([name, { x }]: readonly [string, RehearsalMark]): HTMLElement {
  const button = element("button", { type: "button", class: "rehearsal-popup-btn" }, name);
  button.addEventListener("click", () => {
    jumpTo(x, "mark");
    showPopup("rehearsal-popup", false);
  });
  return button;
}
