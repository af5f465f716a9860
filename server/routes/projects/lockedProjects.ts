import { readdir, stat } from "node:fs/promises";
import { join } from "node:path";
import { isProjectName } from "../../../common/projectName.ts";
import { listFolder } from "../../projects/listFolder.ts";
import { explain } from "../requests/refusal.ts";

/** Systems keep folders of their own at the top of each disk. */
const OF_THE_SYSTEM = /^(?:lost\+found|System Volume Information|\$RECYCLE\.BIN)$/i;

export interface LockedProject {
  readonly name: string;
  /** Why nobody can open it. */
  readonly problem: string;
}

/** What lies beside the known projects, and may be one that the server cannot look into: the piece that somebody misses. */
export async function listLocked(folder: string, known: readonly string[]): Promise<LockedProject[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const names = entries
    .filter((entry) => entry.isDirectory() || entry.isSymbolicLink())
    .map(({ name }) => name)
    .filter((name) => isProjectName(name) && !OF_THE_SYSTEM.test(name) && !known.includes(name))
    .sort();
  const found = await Promise.all(
    names.map(async (name) => {
      const problem = await problemWith(join(folder, name));
      return problem ? [{ name, problem }] : [];
    }),
  );
  return found.flat();
}

async function problemWith(folder: string): Promise<string | null> {
  try {
    if ((await stat(folder)).isDirectory())
      for (const place of [folder, join(folder, "pages")]) await listFolder(place);
    return null;
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === "ENOENT") return "It is a link to a place that is not there. Its disk may be unplugged.";
    return explain(error as NodeJS.ErrnoException);
  }
}
