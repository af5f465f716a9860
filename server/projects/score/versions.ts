/** The folder "versions" of each project, with earlier states of its score. */
import { mkdir, readFile, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { listFolder } from "../listFolder.ts";
import type { ProjectPaths } from "../projectPaths.ts";
import { rename } from "../rename.ts";
import { createFile } from "../replaceFile.ts";
import { isPacked, isWorthPacking, packDrawing, readUnpacked, unpackedSize } from "./packedDrawing.ts";
import { HOUR, thinVersions } from "./thinVersions.ts";
import { nameVersion, readVersionName } from "./versionNames.ts";

export interface ScoreVersion {
  /** The name by which the folder "versions" hands it out. */
  readonly file: string;
  /** When it was taken, in milliseconds since the epoch. */
  readonly ts: number;
  readonly label: string;
  /** Of the drawing, in bytes. */
  readonly size: number;
}

interface StoredVersion extends ScoreVersion {
  readonly path: string;
  /** Of the file, in bytes. */
  readonly weight: number;
  /** When the file was written, in milliseconds since the epoch. */
  readonly modified: number;
}

export interface Versions {
  /** Newest first. */
  list(project: string): Promise<StoredVersion[]>;
  /** Keeps a state that another is about to replace. With a `reason` as its label it stays for good. */
  keep(project: string, score: Buffer, reason?: string): Promise<void>;
  /** Keeps a state under the name that somebody gives it. */
  save(project: string, score: Buffer, label: string): Promise<void>;
  /** Null when there is no such version. */
  read(project: string, file: string): Promise<Buffer | null>;
  /** Packs what was kept last, and lets go of what has become too much. A large score takes its time. */
  tidy(project: string): Promise<void>;
}

export function openVersions({ resolveProjectFile }: ProjectPaths): Versions {
  /** When files were written, by a clock that nobody sets: to the other one, a new version may seem years old. */
  const written = new Map<string, number>();
  const writtenAt = ({ path }: StoredVersion) => written.get(path) ?? Number.NEGATIVE_INFINITY;

  async function list(project: string): Promise<StoredVersion[]> {
    const folder = await resolveProjectFile(project, "versions");
    const names = (await listFolder(folder))?.files ?? [];
    const versions = names.filter((name) => /\.svgz?$/i.test(name)).map((name) => describe(folder, name));
    return (await Promise.all(versions)).sort((a, b) => b.ts - a.ts);
  }

  async function save(project: string, score: Buffer, label: string): Promise<void> {
    const versions = await list(project);
    let ts = Date.now();
    while (versions.some((version) => version.ts === ts)) ts++;
    // Not "recursive": that calls a read-only disk a missing folder.
    await mkdir(await resolveProjectFile(project, "versions")).catch(unlessThere);
    const path = await resolveProjectFile(project, "versions", nameVersion(ts, label));
    await createFile(path, score);
    written.set(path, performance.now());
  }

  async function remove({ path }: StoredVersion): Promise<void> {
    await rm(path, { force: true });
    written.delete(path);
  }

  /** Of states that are alike, only the last is there without a name. */
  async function pack(project: string, version: StoredVersion): Promise<void> {
    const bytes = await packDrawing(await readFile(version.path));
    for (const other of await list(project)) {
      if (other.label || !isPacked(other.path) || other.weight !== bytes.length) continue;
      if (bytes.equals(await readFile(other.path))) await remove(other);
    }
    await createFile(`${version.path}z`, bytes);
    written.set(`${version.path}z`, writtenAt(version));
    await remove(version);
  }

  return {
    list,
    save,
    async keep(project, score, reason = "") {
      const [newest] = await list(project);
      const isKept = newest?.size === score.length && score.equals(await readUnpacked(newest.path));
      if (!isKept) return save(project, score, reason);
      if (newest.label || !reason) return;
      const name = nameVersion(newest.ts, reason) + (isPacked(newest.path) ? "z" : "");
      const path = await resolveProjectFile(project, "versions", name);
      await rename(newest.path, path);
      written.set(path, writtenAt(newest));
    },
    async read(project, file) {
      const version = (await list(project)).find((one) => one.file === file);
      return version ? readUnpacked(version.path) : null;
    },
    async tidy(project) {
      for (const version of await list(project))
        if (written.has(version.path) && !isPacked(version.path) && isWorthPacking(version))
          await pack(project, version);
      // All others are small, or were put there by hand, by an upload or by a program that kept each of them.
      const packed = (await list(project)).filter(
        ({ path, ts, modified }) => isPacked(path) && (written.has(path) || Math.abs(modified - ts) < HOUR),
      );
      const [now, steadyNow] = [Date.now(), performance.now()];
      const aging = packed.map((version) => ({
        ...version,
        age: Math.min(now - version.ts, steadyNow - writtenAt(version)),
      }));
      for (const version of thinVersions(aging)) await remove(version);
    },
  };
}

function unlessThere(error: NodeJS.ErrnoException): void {
  if (error.code !== "EEXIST") throw error;
}

async function describe(folder: string, name: string): Promise<StoredVersion> {
  const path = join(folder, name);
  const { size: weight, mtimeMs } = await stat(path);
  const file = name.replace(/z$/i, "");
  const size = isPacked(path) ? await unpackedSize(path) : weight;
  return { file, path, weight, size, modified: mtimeMs, ...readVersionName(file, Math.floor(mtimeMs)) };
}
