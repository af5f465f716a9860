import { lchownSync, readdirSync, statSync } from "node:fs";
import { dirname, join } from "node:path";

/**
 * Gives what an administrator has installed or built to whoever has the folder around it: after one `sudo npm start`,
 * nobody else could bring it up to date.
 */
export function handOver(folder) {
  const { uid, gid } = statSync(dirname(folder));
  if (process.getuid?.() !== 0 || uid === 0) return;
  try {
    const files = readdirSync(folder, { recursive: true, encoding: "utf8" });
    for (const file of ["", ...files]) lchownSync(join(folder, file), uid, gid);
  } catch (error) {
    console.warn(`${folder} stays the administrator's:`, error.message);
  }
}
