import { beforeEach, expect, test, vi } from "vitest";
import { registerCueHandler } from "../../engine/handlers.ts";
import { pageView } from "../../state/pageView.ts";
import { project } from "../../state/project.ts";
import { initProjectFromURL, navigateToPage, registerReturnToScore } from "./pageAddress.ts";

const shown: string[] = [];
const returnToScore = vi.fn();
registerReturnToScore(returnToScore);
registerCueHandler("cuePage", (_cue, { isOwnView, isRemote }) => {
  shown.push(
    `${new URL(location.href).searchParams.get("page")} ${isOwnView && !isRemote ? "alone" : "with the room"}`,
  );
});
vi.spyOn(console, "warn").mockImplementation(() => {});

beforeEach(() => {
  shown.length = 0;
  returnToScore.mockClear();
});

test("a page from the address turns this screen alone, and going back leads to the score", async () => {
  history.replaceState(null, "", "?view=SCORE");
  await initProjectFromURL();
  navigateToPage("home");
  expect(shown).toEqual([]);

  project.currentProject = "Trio";
  history.replaceState(null, "", "?project=Trio");
  navigateToPage("home");
  expect(shown).toEqual(["home alone"]);

  pageView.pageState = { mode: "page", current: "home" };
  history.back();
  await vi.waitFor(() => expect(returnToScore).toHaveBeenCalledOnce());
  expect(location.search).toBe("?project=Trio");
});

test.each(["home) osc(addr:x", "a,b", "dur:3", "two words", ""])(
  "%j is no page and fires nothing",
  (name) => {
    project.currentProject = "Trio";
    navigateToPage(name);
    expect(shown).toEqual([]);
  },
);
