/** What happens to a file of a project in whose place an upload goes. */
import { copyFile, link, mkdir, open, realpath, stat } from "node:fs/promises";
import { dirname, join, parse, relative, sep } from "node:path";
import { isThere } from "./isThere.ts";
import { isInside } from "./projectPaths.ts";
import { rename } from "./rename.ts";

/**
 * What a project keeps so that nothing is lost: earlier states, deleted items, damaged files that were set aside, and all
 * that is hidden, such as backups and trash.
 */
const KEPT = /^(?:versions|replaced)\/|\.deleted\.json$|\.damaged\b|(^|\/)\./i;

/** Where the files lie that uploads have replaced. */
const REPLACED = "replaced";

/** Whether a path means something kept for safety that is there already. Disks may know it by other names, too. */
export async function isKeptFile(folder: string, path: string): Promise<boolean> {
  const target = join(folder, path);
  const real = await realpath(target).catch(() => null);
  // A packed version answers to the name of the drawing.
  if (!real) return KEPT.test(path) && isThere(`${target}z`);
  const home = await realpath(folder);
  return KEPT.test(path) || (isInside(home, real) && KEPT.test(relative(home, real).replaceAll(sep, "/")));
}

/** Keeps the file that is about to be replaced, and says where. The score has its versions. */
export async function setAside(folder: string, path: string): Promise<string | null> {
  if (path === "score.svg") return null;
  const target = await realpath(join(folder, path)).catch(() => null);
  if (!target || !(await stat(target)).isFile()) return null;
  const copy = join(folder, REPLACED, path);
  await mkdir(dirname(copy), { recursive: true });
  await makeWayFor(copy);
  // The upload takes the name only, so that the file itself can stay. Not every disk gives a file two names.
  await link(target, copy).catch(() => copyFile(target, copy));
  return `${REPLACED}/${path}`;
}

/** What was kept last has the plain name, and what was kept before it a name with the time until which it was the last. */
export async function makeWayFor(copy: string): Promise<void> {
  if (!(await isThere(copy))) return;
  const { dir, name, ext } = parse(copy);
  let ts = Date.now();
  const older = () => join(dir, `${name} ${new Date(ts).toISOString().replaceAll(":", "-")}${ext}`);
  while (await isThere(older())) ts++;
  await rename(copy, older());
}

const PIECE = 2 ** 20;

export async function isSameFile(one: string, other: string): Promise<boolean> {
  const [size, otherSize] = await Promise.all([sizeOf(one), sizeOf(other)]);
  if (size === null || size !== otherSize) return false;
  const files = await Promise.all([open(one), open(other)]);
  try {
    for (let at = 0; at < size; at += PIECE) {
      const read = files.map((file) => file.read(Buffer.alloc(PIECE), 0, PIECE, at));
      const [piece, otherPiece] = await Promise.all(read);
      if (!piece?.buffer.equals(otherPiece!.buffer)) return false;
    }
    return true;
  } finally {
    await Promise.all(files.map((file) => file.close()));
  }
}

async function sizeOf(path: string): Promise<number | null> {
  const status = await stat(path).catch(() => null);
  return status?.isFile() ? status.size : null;
}
