// What a start installs and builds grows beside what it replaces, and takes its place when it is whole. So one that fails,
// or is broken off, leaves the last one as it was.
import { cpSync, existsSync, mkdirSync, readdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));
/** Names what this process makes: several may do so at once, and what an earlier one has left may be there for good. */
const own = () => `${process.pid}-${Date.now().toString(36)}`;
/** Where the next build grows, on the same disk. */
export const NEXT = `dist-next-${own()}`;
export const next = join(root, NEXT);

/**
 * `grow` fills `next`, and answers what of it takes the place of `folder`. Another start may have been first, and serve
 * from there by now: `isThere` says so.
 */
export async function renew(folder, grow, isThere = () => false) {
  clearUp();
  process.once("exit", clearUp);
  try {
    mkdirSync(next, { recursive: true });
    const grown = await grow();
    if (!isThere()) await putInPlace(grown, folder);
  } finally {
    clearUp();
  }
}

async function putInPlace(grown, folder) {
  const last = join(root, `dist-last-${own()}`);
  if (existsSync(folder)) await move(folder, last);
  try {
    await move(grown, folder);
  } catch (error) {
    remove(folder);
    if (existsSync(last)) await move(last, folder);
    throw error;
  }
}

/** Windows refuses while a virus scanner is at it. What came with a container's image, or is a disk, has to be copied. */
async function move(from, to, tries = process.platform === "win32" ? 40 : 0) {
  try {
    renameSync(from, to);
  } catch {
    if (tries > 0) {
      await wait(50);
      return move(from, to, tries - 1);
    }
    cpSync(from, to, { recursive: true, verbatimSymlinks: true });
    for (const name of readdirSync(from)) remove(join(from, name));
    remove(from);
  }
}

/** Removes what ended starts have left. What an administrator has made, or a program holds on Windows, may stay. */
function clearUp() {
  for (const name of readdirSync(root)) {
    const [folder, maker] = /^dist-(?:next|last)(?:-(\d+)(?:-\w+)?)?$/.exec(name) ?? [];
    if (folder && !isAtWork(Number(maker))) remove(join(root, folder));
  }
}

/** Whether it is another process that still runs. */
function isAtWork(pid) {
  if (!pid || pid === process.pid) return false;
  try {
    return process.kill(pid, 0);
  } catch ({ code }) {
    return code === "EPERM";
  }
}

function remove(folder) {
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch {}
}
