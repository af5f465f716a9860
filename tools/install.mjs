// Brings node_modules to the state of package-lock.json; does nothing when it is there already.
import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { constants, cpSync, existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import { ensureNode } from "./node.mjs";
import { next, renew } from "./renew.mjs";
import { refuseBeneathServer } from "./running.mjs";

const root = fileURLToPath(new URL("..", import.meta.url));
const modules = join(root, "node_modules");
const STAMP = ".velmora-installed";
const stamp = join(modules, STAMP);
/** npm's own list of what it has installed. */
const list = join(modules, ".package-lock.json");

/** Some packages are programs for one system: a folder that was copied from another brings the wrong ones. */
const machine = `${process.platform} ${process.arch}`;

const INSTALL = [
  "install",
  "--no-save",
  "--include=dev",
  "--loglevel=error",
  // Where npm finds no network, it says so after some twenty seconds and not after eighty.
  "--prefer-offline",
  "--fetch-retries=3",
  "--fetch-retry-factor=2",
  "--fetch-retry-mintimeout=1000",
];
const LONG_MS = 5000;

/** What npm said when it failed. */
export class NotInstalled extends Error {}

/** Whether all is there that was installed last. What an update lacks may still be missing. */
export function wasInstalled() {
  if (![stamp, list].every(existsSync)) return false;
  const { packages } = JSON.parse(readFileSync(list, "utf8"));
  return Object.keys(packages).every((name) => existsSync(join(root, name, "package.json")));
}

export async function ensureInstalled() {
  ensureNode();
  const wanted = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .update(machine)
    .digest("hex");
  const isInstalled = () => wasInstalled() && readFileSync(stamp, "utf8") === wanted;
  if (isInstalled()) return;
  await refuseBeneathServer();
  console.log("Installing what Velmora needs …");
  const isLong = setTimeout(
    () => console.log("This takes the internet, and a while on a slow one …"),
    LONG_MS,
  );
  try {
    await renew(modules, () => installNext(wanted), isInstalled);
  } finally {
    clearTimeout(isLong);
  }
}

async function installNext(wanted) {
  const settings = readdirSync(root).filter((name) => /^(?:\.npmrc|package(?:-lock)?\.json)$/.test(name));
  for (const file of settings) cpSync(join(root, file), join(next, file));
  const grown = join(next, "node_modules");
  // An update need not bring again what has not changed: some halls have a weak network, or none.
  if (wasInstalled())
    cpSync(modules, grown, { recursive: true, verbatimSymlinks: true, mode: constants.COPYFILE_FICLONE });
  const installing = promisify(execFile)("npm", INSTALL, {
    cwd: next,
    shell: process.platform === "win32",
  });
  // Asked more gently, it would go on writing for a while. It has to end before what it has written is removed.
  process.prependOnceListener("exit", () => installing.child.kill("SIGKILL"));
  await installing.catch((error) => {
    throw new NotInstalled(error.stderr || error.message);
  });
  writeFileSync(join(grown, STAMP), wanted);
  return grown;
}
