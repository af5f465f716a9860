import { execFile } from "node:child_process";
import { realpath } from "node:fs/promises";
import { promisify } from "node:util";
import { Refusal } from "../requests/refusal.ts";

const run = promisify(execFile);

/** The program's own checkout; null when it was installed otherwise. */
export async function checkout(appDir: string): Promise<{ branch: string; commit: string } | null> {
  try {
    const top = await git(appDir, "rev-parse", "--show-toplevel");
    // A program that merely lies inside somebody's checkout is not updated with it.
    if ((await realpath(top)) !== (await realpath(appDir))) return null;
    const branch = await git(appDir, "rev-parse", "--abbrev-ref", "HEAD");
    return { branch, commit: await revision(appDir) };
  } catch {
    return null;
  }
}

/** `keepDemo` copies a demo to the user's own projects. */
export async function pullUpdate(
  appDir: string,
  keepDemo: (name: string) => Promise<void>,
): Promise<{ changed: boolean; before: string; after: string }> {
  if (!(await checkout(appDir))) throw new Refusal(400, "This Velmora was not installed with git.");
  const before = await revision(appDir);
  await clearTheWay(appDir, keepDemo);
  try {
    await git(appDir, "pull", "--ff-only");
  } catch (error) {
    const told = error instanceof Error && "stderr" in error ? String(error.stderr) : String(error);
    throw new Refusal(500, `git pull failed: ${told.trim().split("\n").slice(-3).join(" ")}`);
  }
  const after = await revision(appDir);
  return { changed: before !== after, before, after };
}

/**
 * What nobody has changed on purpose stops no update: the list of packages, which an installation writes anew, and
 * demos, which older versions changed in their place. All else is somebody's own work on the program.
 */
async function clearTheWay(appDir: string, keepDemo: (name: string) => Promise<void>): Promise<void> {
  const changed = await git(appDir, "diff", "--name-only", "-z", "HEAD");
  const added = await git(appDir, "ls-files", "--others", "--exclude-standard", "-z", "--", "scores");
  const inTheWay = new Set<string>();
  for (const path of [...changed.split("\0"), ...added.split("\0")]) {
    const demo = /^scores\/(demo-[^/]+)\//.exec(path)?.[1];
    if (demo) await keepDemo(demo);
    if (demo) inTheWay.add(`scores/${demo}`);
    if (path === "package-lock.json") inTheWay.add(path);
  }
  // Git keeps it as well, by its own means.
  if (inTheWay.size > 0)
    await git(appDir, ...NOBODY, "stash", "push", "-q", "--include-untracked", "--", ...inTheWay);
}

/** Git asks who keeps something, and this machine may never have been told. */
const NOBODY = ["-c", "user.name=Velmora", "-c", "user.email=velmora@localhost"];

function revision(appDir: string): Promise<string> {
  return git(appDir, "rev-parse", "--short", "HEAD");
}

async function git(appDir: string, ...args: string[]): Promise<string> {
  // Nobody sits at a terminal to type a password.
  const env = { ...process.env, GIT_TERMINAL_PROMPT: "0", LC_ALL: "C" };
  const { stdout } = await run("git", ["-C", appDir, ...args], { env, timeout: 120_000 });
  return stdout.trim();
}
