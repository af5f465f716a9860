import { beforeEach, expect, test, vi } from "vitest";
import { defineCue } from "../../engine/defineCue.ts";
import { pageView } from "../../state/pageView.ts";
import { project } from "../../state/project.ts";
import { initProjectFromURL, navigateToPage, registerReturnToScore } from "./pageAddress.ts";

const shown: string[] = [];
const opened: unknown[] = [];
const returnToScore = vi.fn();
registerReturnToScore(returnToScore);
defineCue("cuePage", {
  fire({ pattern }, { isOwnView }) {
    opened.push(pattern?.type === "Literal" && pattern.value);
    shown.push(`${new URL(location.href).searchParams.get("page")} ${isOwnView ? "alone" : "with the room"}`);
  },
});
vi.spyOn(console, "warn").mockImplementation(() => {});

beforeEach(() => {
  shown.length = 0;
  opened.length = 0;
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

test("a page with a name of several words, or in another language, opens by its link", () => {
  Object.assign(project, { currentProject: "Trio", projectPages: ["Seite 1", "Fl\u00f6te"] });
  navigateToPage("Seite 1");
  navigateToPage("Flo\u0308te");
  expect(opened).toEqual(["Seite 1", "Fl\u00f6te"]);
});

test.each(["home) osc(addr:x", "a,b", "dur:3", "two words", ""])(
  "%j is no page and fires nothing",
  (name) => {
    project.currentProject = "Trio";
    navigateToPage(name);
    expect(shown).toEqual([]);
  },
);
