// Brings node_modules to the state of package-lock.json; does nothing when it is there already.
import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { ensureNode } from "./node.mjs";
import { refuseBeneathServer } from "./running.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
const stamp = `${root}node_modules/.velmora-installed`;

/** Some packages are programs for one system: a folder that was copied from another brings the wrong ones. */
const machine = `${process.platform} ${process.arch}`;

/** Where npm finds no network, it says so after some twenty seconds and not after eighty. */
const NETWORK = [
  "--prefer-offline",
  "--fetch-retries=3",
  "--fetch-retry-factor=2",
  "--fetch-retry-mintimeout=1000",
];
const LONG_MS = 5000;

/** What npm said when it failed. */
export class NotInstalled extends Error {}

/** Whether all was there once. What an update lacks may still be missing. */
export const wasInstalled = () => existsSync(stamp);

export async function ensureInstalled() {
  ensureNode();
  const wanted = createHash("sha256")
    .update(readFileSync(`${root}package-lock.json`))
    .update(machine)
    .digest("hex");
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === wanted) return;
  await refuseBeneathServer();
  accessSync(root, constants.W_OK);
  console.log("Installing what Velmora needs …");
  const isLong = setTimeout(
    () => console.log("This takes the internet, and a while on a slow one …"),
    LONG_MS,
  );
  // "ci" deletes everything first: in a hall without a network, an update would leave nothing that runs.
  const command = wasInstalled() ? ["install", "--no-save"] : ["ci"];
  const options = ["--no-audit", "--no-fund", "--include=dev", "--loglevel=error", ...NETWORK];
  const installing = promisify(execFile)("npm", [...command, ...options], {
    cwd: root,
    shell: process.platform === "win32",
  });
  process.once("exit", () => installing.child.kill());
  try {
    await installing;
  } catch (error) {
    throw new NotInstalled(error.stderr || error.message);
  } finally {
    clearTimeout(isLong);
  }
  writeFileSync(stamp, wanted);
}
