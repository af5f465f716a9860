// Brings node_modules to the state of package-lock.json; does nothing when it is there already.
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));
const stamp = `${root}node_modules/.velmora-installed`;

/** Whether all was there once. What an update lacks may still be missing. */
export const wasInstalled = () => existsSync(stamp);

export function ensureInstalled() {
  const wanted = createHash("sha256")
    .update(readFileSync(`${root}package-lock.json`))
    .digest("hex");
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === wanted) return;
  accessSync(root, constants.W_OK);
  console.log("Installing what Velmora needs …");
  // "ci" deletes everything first: in a hall without a network, an update would leave nothing that runs.
  const command = wasInstalled() ? ["install", "--no-save", "--no-audit", "--no-fund"] : ["ci"];
  execFileSync("npm", [...command, "--include=dev", "--loglevel=error"], {
    cwd: root,
    stdio: ["inherit", "inherit", "pipe"],
    shell: process.platform === "win32",
  });
  writeFileSync(stamp, wanted);
}
