/*
 * Checks, in a real page, that leaving the start screen for the project already open only uncovers
 * its score, while the card of another project loads that one. The loader and fetch are replaced,
 * so the test sees which names are asked for.
 */
import { expect, test, vi } from "vitest";
import { openScore } from "../../engine/scoreForTests.ts";
import { project } from "../../state/project.ts";
import { registerProjectLoader } from "../open/openProject.ts";
import { toggleSplashScreen } from "./startScreen.ts";

test("Escape and the card of the open project lead back to it, where it was left", async () => {
  const load = vi.fn(async () => true);
  registerProjectLoader({ load, isLoading: () => false });
  vi.stubGlobal("fetch", async () => Response.json([{ name: "Tide" }, { name: "Other" }]));
  project.currentProject = "Tide";
  await openScore("");
  document.body.insertAdjacentHTML(
    "beforeend",
    '<div id="splash" class="hidden"><div id="splash-projects"></div></div>',
  );
  const score = document.getElementById("scoreContainer")!;
  const card = (name: string) =>
    [...document.querySelectorAll<HTMLElement>(".splash-project")].find((each) =>
      each.textContent?.includes(name),
    );
  // Functions, so that the card is looked up when it is clicked; each showing of the screen builds
  // new cards.
  const ways = [
    () => dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", cancelable: true })),
    () => card("Tide")!.click(),
  ];
  for (const goBack of ways) {
    toggleSplashScreen();
    await vi.waitFor(() => expect(card("Tide")).toBeDefined());
    expect(score.checkVisibility()).toBe(false);
    goBack();
    expect(score.checkVisibility()).toBe(true);
  }
  // Both ways back must leave the loader untouched, since a reload would lose the performer's
  // place.
  expect(load).not.toHaveBeenCalled();
  toggleSplashScreen();
  card("Other")!.click();
  await vi.waitFor(() => expect(load).toHaveBeenCalledWith("Other", { resetOnLoad: true }));
  vi.unstubAllGlobals();
});
