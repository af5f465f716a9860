/*
 * Checks that the Draw tool is greyed out while no score is open or a splash covers the page,
 * reading the state that a click on the menu button refreshes.
 */
import { expect, test } from "vitest";
import { openScore } from "../engine/scoreForTests.ts";
import { fillActionMenus } from "./mainMenu.ts";

test("while no music is in sight, the menu offers no tool that has to do with it", async () => {
  document.body.innerHTML = `
    <div id="hamburger-dropdown"><button type="button"></button></div>
    <div id="tools-submenu"></div>`;
  const tools = document.getElementById("tools-submenu")!;
  fillActionMenus();
  const isOffered = (label: string) => {
    document.querySelector("button")!.click();
    const item = [...tools.children].find(({ textContent }) => textContent?.startsWith(label));
    return item?.getAttribute("aria-disabled") === "false";
  };
  expect(["Draw", "Mute outgoing OSC"].map(isOffered)).toEqual([false, true]);
  // The same nodes go back in once the score is open, since the items and the click listener
  // belong to them.
  const menu = [...document.body.children];
  await openScore("");
  document.body.append(...menu);
  expect(isOffered("Draw")).toBe(true);
  document.body.insertAdjacentHTML("beforeend", '<div id="splash">Velmora</div>');
  expect(isOffered("Draw")).toBe(false);
});
