import { afterEach, expect, test } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { makeScope } from "../../core/scope.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { makeTestRun } from "../animationForTests.ts";
import { defineElementCue } from "../elementCue.ts";
import { hitLabels } from "./hitLabels.ts";
import "./pathSelectors.ts";

const manners = { label: { anchorMode: "center", color: "cyan", sizeMode: "fixed" } } as const;
defineElementCue("cueRotate", { manners, plan: () => ({ mode: "" }), begin: makeTestRun });
defineElementCue("cueO2P", {
  manners,
  // The path has to be in `shared`, as it is what ties label a to the group sun.
  plan: ({ path }) => ({ mode: "", shared: { path: String(path) } }),
  begin: makeTestRun,
});
afterEach(() => replaceDrawingScope(null));

async function labelsInSight(): Promise<string> {
  // Classes are read after a frame, since a click by itself doesn't redraw anything.
  await runFrame(performance.now());
  const shown = hitLabels.filter(({ area }) => !area.classList.contains("is-out-of-sight"));
  return shown.map(({ uid }) => uid).join(" ");
}

function choose(group: string): void {
  document
    .querySelector(`.velmora-polygon-selector-hit[data-group-id="${group}"]`)!
    .dispatchEvent(new Event("click"));
}

test("a performer has the labels of the groups in hand, and of all that belongs to none", async () => {
  replaceDrawingScope(makeScope());
  const moving = (cue: string) => `<rect width="9" height="9" data-velmora="${cue}"/>`;
  const turned = (name: string) => moving(`rotate(uid:rot_${name}, init:armed)`);
  // No element has the id moon, so that group's ring has to do without a path.
  await openScore(
    `<path id="sun" d="M0 0h100"/>${turned("sun")}${turned("moon")}${moving("rotate(uid:free, init:armed)")}
    ${moving("o2p(uid:a, path:sun, init:armed)")}${moving("o2p(uid:b, path:elsewhere, init:armed)")}`,
  );
  expect(await labelsInSight()).toBe("free b");
  choose("sun");
  expect(await labelsInSight()).toBe("rot_sun free a b");
  choose("moon");
  choose("sun");
  // Several groups can be in hand at once: moon joined sun, then the second click on sun took it
  // away with a.
  expect(await labelsInSight()).toBe("rot_moon free b");

  replaceDrawingScope(makeScope());
  await openScore(moving("o2p(uid:a, path:sun, init:armed)"));
  // With no label that turns sun, nobody offers that group, so a counts as belonging to none and
  // stays.
  expect([await labelsInSight(), document.querySelector(".velmora-polygon-selector")]).toEqual(["a", null]);
});
