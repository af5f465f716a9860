/*
 * Runs the checks that the connections demo brings along, twice on the same page, so the second
 * run meets whatever the first has left.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openStage, type Stage } from "./stage.ts";

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterAll(() => stage.close());

interface Check {
  readonly status: string;
  readonly name: string;
  readonly detail: string;
}

test("the demo of connections does what it says, and does so twice", async () => {
  const page = await stage.open("?project=demo-connections");
  await page.waitForFunction("window.cues?.length > 0");
  for (const _ of ["first", "second"]) {
    const { results } = await page.evaluate<{ results: Check[] }>(
      `import("/scores/demo-connections/assert.js").then(({ run }) => run())`,
    );
    const problems = results.filter(({ status }) => status !== "pass");
    expect(problems).toEqual([]);
    // The exact count notices checks that did not run, which the list of problems would not show.
    expect(results).toHaveLength(40);
  }
});
