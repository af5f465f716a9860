// `npm test`: installs what is missing, then runs every check and test. Ends with "N passed, N failed".
import { spawnSync } from "node:child_process";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { ensureChromium } from "./chromium.mjs";
import { ensureInstalled } from "./install.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
const report = `${root}.cache/test-report.json`;

await ensureInstalled();
ensureChromium();

/** Each road through the whole system would wait for pages that are not there, until its time is over. */
const WITHOUT_BUILD = ["--project=node", "--project=browser"];

const count = { passed: 0, failed: 0 };
check("format and lint", "node_modules/@biomejs/biome/bin/biome", [
  "ci",
  "--error-on-warnings",
  ...(process.stdout.isTTY ? [] : ["--colors=off"]),
  ".",
]);
check("types", "node_modules/typescript/bin/tsc", []);
const isBuilt = check("build", "tools/build.mjs", []);

rmSync(report, { force: true });
mkdirSync(`${root}.cache`, { recursive: true });
const tests = run("node_modules/vitest/vitest.mjs", [
  "run",
  "--reporter=default",
  "--reporter=json",
  `--outputFile.json=${report}`,
  ...(isBuilt ? [] : WITHOUT_BUILD),
  ...process.argv.slice(2),
]);
try {
  const seen = JSON.parse(readFileSync(report, "utf8"));
  count.passed += seen.numPassedTests;
  count.failed += seen.numFailedTests;
} catch {
  console.error("The test runner ended without a report.");
}
// A file that fails to load, or an error outside any test, fails the run without a failed test.
if (tests !== 0 && count.failed === 0) count.failed += 1;

if (!isBuilt)
  console.log("There is no build, so the roads in tests/ were left out: what it lacks is told above.");
console.log(`${count.passed} passed, ${count.failed} failed`);
process.exitCode = count.failed > 0 ? 1 : 0;

function check(name, script, args) {
  const ok = run(script, args) === 0;
  count[ok ? "passed" : "failed"] += 1;
  console.log(`${ok ? "✓" : "✗"} ${name}`);
  return ok;
}

function run(script, args) {
  return spawnSync(process.execPath, [script, ...args], { cwd: root, stdio: "inherit" }).status;
}
