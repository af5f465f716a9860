import { rename as renameNow } from "node:fs/promises";
import { basename } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

const PATIENCE_MS = 2000;
const AGAIN_MS = 50;

/** In these words Windows says that another program has the file open, if only to read it. */
const IN_USE: ReadonlySet<string | undefined> = new Set(["EACCES", "EBUSY", "EPERM"]);

export class FileInUse extends Error {
  readonly statusCode = 423;
}

/** Renames a file. Windows refuses that while another program reads it: then it is tried again for a while. */
export async function rename(
  from: string,
  to: string,
  { system = process.platform, patienceMs = PATIENCE_MS, attempt = renameNow } = {},
): Promise<void> {
  const end = performance.now() + patienceMs;
  for (;;) {
    try {
      return await attempt(from, to);
    } catch (error) {
      if (system !== "win32" || !IN_USE.has((error as NodeJS.ErrnoException).code)) throw error;
      if (performance.now() >= end)
        throw new FileInUse(
          `"${basename(to)}" is open in another program, such as a virus scanner or a cloud drive. Nothing was changed.`,
        );
      await wait(AGAIN_MS);
    }
  }
}
