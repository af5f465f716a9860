import { execFile } from "node:child_process";
import { realpath } from "node:fs/promises";
import { promisify } from "node:util";
import { Refusal } from "../requests/refusal.ts";

const run = promisify(execFile);

/** The program's own checkout; null when it was installed another way. */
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

export async function pullUpdate(
  appDir: string,
): Promise<{ changed: boolean; before: string; after: string }> {
  if (!(await checkout(appDir))) throw new Refusal(400, "This Velmora was not installed with git.");
  const before = await revision(appDir);
  try {
    await git(appDir, "pull", "--ff-only");
  } catch (error) {
    const told = error instanceof Error && "stderr" in error ? String(error.stderr) : String(error);
    throw new Refusal(500, `git pull failed: ${told.trim().split("\n").slice(-3).join(" ")}`);
  }
  const after = await revision(appDir);
  return { changed: before !== after, before, after };
}

function revision(appDir: string): Promise<string> {
  return git(appDir, "rev-parse", "--short", "HEAD");
}

async function git(appDir: string, ...args: string[]): Promise<string> {
  // Nobody sits at a terminal to type a password.
  const env = { ...process.env, GIT_TERMINAL_PROMPT: "0", LC_ALL: "C" };
  const { stdout } = await run("git", ["-C", appDir, ...args], { env, timeout: 120_000 });
  return stdout.trim();
}
