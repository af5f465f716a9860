import { readFileSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, isAbsolute, join } from "node:path";
import * as v from "valibot";
import { rename } from "../projects/rename.ts";
import { replaceFile } from "../projects/replaceFile.ts";

const port = v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(65535));
const destination = v.object({ host: v.pipe(v.string(), v.nonEmpty()), port });

const folder = v.fallback(v.optional(v.pipe(v.string(), v.check(isAbsolute))), undefined);

/** What a person chose on the console page, and what was seen. A member that does not fit counts as not there. */
const Stored = v.object({
  projectsDir: folder,
  seenProjectsDir: folder,
  osc: v.fallback(
    v.optional(
      v.object({
        in: v.fallback(v.optional(port), undefined),
        out: v.fallback(v.optional(v.pipe(v.array(destination), v.minLength(1))), undefined),
      }),
    ),
    undefined,
  ),
});
export type StoredSettings = v.InferOutput<typeof Stored>;

/** Where the operating system keeps the user's settings. */
export function settingsFilePath(platform = process.platform, env = process.env): string {
  const folder = {
    win32: env.APPDATA || join(homedir(), "AppData/Roaming"),
    darwin: join(homedir(), "Library/Application Support"),
  }[platform as string];
  return join(folder ?? (env.XDG_CONFIG_HOME || join(homedir(), ".config")), "velmora/settings.json");
}

export function readSettingsFile(path: string): StoredSettings {
  const { stored, damage } = read(path);
  if (damage) console.warn(`[settings] ${path} cannot be read, so the defaults hold: ${damage}`);
  return stored;
}

/** Changes the given settings in the file and keeps the others. A damaged file is set aside first. */
export async function storeSettings(path: string, changes: StoredSettings): Promise<void> {
  const { stored, damage } = read(path);
  if (damage) await rename(path, `${path}.damaged`);
  await mkdir(dirname(path), { recursive: true });
  const all = { ...stored, ...changes, osc: { ...stored.osc, ...changes.osc } };
  await replaceFile(path, `${JSON.stringify(all, null, 2)}\n`);
}

function read(path: string): { stored: StoredSettings; damage?: string } {
  try {
    return { stored: v.parse(Stored, JSON.parse(readFileSync(path, "utf8").replace(/^\uFEFF/, ""))) };
  } catch (error) {
    const missing = error instanceof Error && "code" in error && error.code === "ENOENT";
    return missing ? { stored: {} } : { stored: {}, damage: String(error) };
  }
}
