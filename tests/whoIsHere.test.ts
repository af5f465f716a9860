import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, openStage, type Stage, writeTicking } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  await writeTicking(stage.projectsDir, 4);
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** Everybody whom a page lists, with the colour of their dot. */
const listed = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>(".client-chip")].map(
      (chip) =>
        `${chip.querySelector(".client-name")?.textContent} ${chip.style.getPropertyValue("--client-colour")}`,
    ),
  );

test("performers tell each other apart, under a new name, after a reload and when one has gone", async () => {
  const [ada, ben] = [await stage.open("?project=ticking&role=Ada"), await stage.open("?project=ticking")];
  await expect
    .poll(() => listed(ada))
    .toEqual(["Ada #ff9999", expect.stringMatching(/^guest-.... #99c2ff$/)]);

  // A busy machine would take its time between two clicks of a mouse.
  await ben.locator(".client-chip.is-you").evaluate((chip: HTMLElement) => {
    chip.click();
    chip.click();
  });
  await ben.fill("#client-name-input", "Ben");
  await ben.keyboard.press("Enter");
  await expect.poll(() => listed(ada)).toEqual(["Ada #ff9999", "Ben #99c2ff"]);

  await ben.reload();
  await expect.poll(() => listed(ben)).toEqual(["Ada #ff9999", "Ben #99c2ff"]);
  await ada.close();
  await expect.poll(() => listed(ben)).toEqual(["Ben #99c2ff"]);
});
