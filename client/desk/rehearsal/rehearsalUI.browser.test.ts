/*
 * Walks the popup through its three states in one page: nothing to jump to, rehearsal marks only,
 * and markers only. The steps build on each other, so their order matters.
 */
import { expect, test } from "vitest";
import { openScore } from "../../engine/scoreForTests.ts";
import { marks } from "../../state/rehearsalMarks.ts";
import { transport } from "../../state/transport.ts";
import { setMarkerPoints } from "../../transport/jumps/transportNav.ts";
import { isPopupOpen } from "../../ui/popups.ts";

test("marks and markers are a list to jump from, as long as there are any", async () => {
  await openScore("");
  document.body.insertAdjacentHTML(
    "beforeend",
    `<div id="rehearsal-popup" class="popup hidden"><button id="rehearsal-close-button"></button></div>`,
  );
  // Imported only now, because the module looks for the close button as it loads and would not
  // find one before the markup is there.
  const { toggleRehearsalPopup } = await import("./rehearsalUI.ts");
  const isOpen = () => isPopupOpen("rehearsal-popup");
  const buttons = () => [...document.querySelectorAll<HTMLElement>(".marker-nav-btn")];
  toggleRehearsalPopup();
  expect(isOpen()).toBe(false);
  expect(document.getElementById("velmora-notice")?.textContent).toContain("no rehearsal marks");

  marks.sortedMarks = ["A"];
  toggleRehearsalPopup();
  expect([isOpen(), buttons().length]).toEqual([true, 0]);
  document.getElementById("rehearsal-close-button")!.click();
  expect(isOpen()).toBe(false);

  marks.sortedMarks = [];
  setMarkerPoints(() => [
    { name: "<b>", x: 100, source: "marker" },
    { name: "coda", x: 500, source: "marker" },
  ]);
  // Open, close, open: an odd number leaves it open. Two buttons instead of four show that the
  // second opening replaced the first list.
  for (let opening = 0; opening < 3; opening++) toggleRehearsalPopup();
  expect(buttons().map(({ textContent }) => textContent)).toEqual(["<b>", "coda"]);
  expect(document.activeElement).toBe(buttons()[0]);
  buttons()[1]?.click();
  expect([isOpen(), transport.playheadX]).toEqual([false, 500]);
});
