import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { builtTests } from "./tools/builtTests.mjs";
import { findChromium } from "./tools/chromium.mjs";

const ignored = ["**/node_modules/**", "dist/**"];

const TOGETHER = "tests/together";

const setupFiles = ["tests/beforeEachFile.ts"];

const road = {
  isolate: false,
  setupFiles,
  include: ["tests/**/*.test.ts"],
  exclude: ignored,
  sequence: { groupOrder: 2 },
  testTimeout: 180_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: 20_000 } },
};

export default defineConfig({
  test: {
    silent: "passed-only",
    projects: [
      {
        test: {
          name: "node",
          setupFiles,
          include: ["{common,client,server,shell,public}/**/*.test.ts"],
          exclude: [...ignored, "**/*.browser.test.ts"],
          // A worker loads the modules once for all its files: a test leaves nothing in them that another would notice.
          isolate: false,
          testTimeout: 30_000,
        },
      },
      {
        // Whoever watches the tests while writing has each module served as it has just become.
        plugins: process.argv.includes("run") ? [builtTests()] : [],
        test: {
          name: "browser",
          setupFiles,
          include: ["client/**/*.browser.test.ts"],
          exclude: ignored,
          // Sounds and animations keep time only where the machine has some left for them.
          sequence: { groupOrder: 1 },
          testTimeout: 30_000,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findChromium(),
                args: ["--autoplay-policy=no-user-gesture-required"],
              },
            }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
      // Several browsers play in each road: they come after the rest.
      { test: { ...road, name: "roads", exclude: [...ignored, `${TOGETHER}/**`], maxWorkers: 3 } },
      // What must come at the same moment is measured on a machine that does nothing else.
      {
        test: {
          ...road,
          name: "together",
          include: [`${TOGETHER}/*.test.ts`],
          maxWorkers: 1,
          sequence: { groupOrder: 3 },
        },
      },
    ],
  },
});
