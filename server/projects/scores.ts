/** The drawings of all projects. Each change runs as one step, after a copy of the score as it was. */
import { mkdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { isThere } from "./isThere.ts";
import { listFolder } from "./listFolder.ts";
import type { ProjectPaths } from "./projectPaths.ts";
import { createFile, replaceFile } from "./replaceFile.ts";
import { makeTurns } from "./takingTurns.ts";
import { nameVersion, readVersionName } from "./versionNames.ts";

export interface ScoreVersion {
  /** The name in the project's folder "versions". */
  readonly file: string;
  /** When it was taken, in milliseconds since the epoch. */
  readonly ts: number;
  readonly label: string;
  /** Bytes. */
  readonly size: number;
}

export interface Scores {
  /**
   * Lets `change` read the drawing at a path and writes what it returns; null writes nothing. It is asked once more
   * when another program has saved the drawing in the meantime. Rejects, with the file as it was, when `change` does.
   * False when there is no such file.
   */
  edit(project: string, file: string, change: (path: string) => Promise<Uint8Array | null>): Promise<boolean>;
  /** Lets `place` put a new file where a drawing may lie; a score that it replaces is saved as a version first. */
  replace(project: string, file: string, place: () => Promise<void>): Promise<void>;
  /** Newest first. */
  versions(project: string): Promise<ScoreVersion[]>;
  /** Copies the score into "versions". False when there is none. */
  saveVersion(project: string, label: string): Promise<boolean>;
  /** Makes a version the score, which is saved as a version first. False when there is no such version. */
  restore(project: string, file: string): Promise<boolean>;
}

/** Of an edit, while a drawing program keeps saving the same file. */
const MOST_TRIES = 5;

/** Tells one save of a file from the next. */
async function saveOf(path: string): Promise<string> {
  const { ino, size, mtimeMs } = await stat(path);
  return `${ino} ${size} ${mtimeMs}`;
}

export function openScores({ resolveProjectFile }: ProjectPaths): Scores {
  const turns = makeTurns();
  /** What each project's score held when it was last changed here. */
  const written = new Map<string, Buffer>();

  async function versions(project: string): Promise<ScoreVersion[]> {
    const folder = await resolveProjectFile(project, "versions");
    const listing = await listFolder(folder);
    const files = (listing?.files ?? []).filter((name) => name.toLowerCase().endsWith(".svg"));
    const found = await Promise.all(
      files.map(async (file) => {
        const { size, mtimeMs } = await stat(join(folder, file));
        return { file, size, ...readVersionName(file, Math.floor(mtimeMs)) };
      }),
    );
    return found.sort((a, b) => b.ts - a.ts);
  }

  async function addVersion(project: string, score: Buffer, label: string): Promise<void> {
    await mkdir(await resolveProjectFile(project, "versions"), { recursive: true });
    const times = (await versions(project)).map((version) => version.ts);
    let ts = Date.now();
    while (times.includes(ts)) ts++;
    await createFile(await resolveProjectFile(project, "versions", nameVersion(ts, label)), score);
  }

  /** Adds a version, unless the newest one is the same. */
  async function keep(project: string, score: Buffer): Promise<void> {
    const [newest] = await versions(project);
    const isKept =
      newest?.size === score.length &&
      score.equals(await readFile(await resolveProjectFile(project, "versions", newest.file)));
    if (!isKept) await addVersion(project, score, "");
  }

  /** A drawing program that had the score open saves its own, older state over what was written here. */
  async function keepOverwritten(project: string): Promise<void> {
    const last = written.get(project);
    const score = last && (await readIfThere(await resolveProjectFile(project, "score.svg")));
    if (!last || score?.equals(last)) return;
    written.delete(project);
    await keep(project, last);
  }

  /** Keeps the score as it is now. */
  async function maybeSnapshotScore(project: string): Promise<void> {
    await keepOverwritten(project);
    const score = await readIfThere(await resolveProjectFile(project, "score.svg"));
    if (score) await keep(project, score);
  }

  /** Another score is about to take its place, and what is there now is kept. */
  async function forgetWritten(project: string): Promise<void> {
    await maybeSnapshotScore(project);
    written.delete(project);
  }

  return {
    versions: (project) =>
      turns.take(project, async () => {
        await keepOverwritten(project);
        return versions(project);
      }),
    edit: (project, file, change) =>
      turns.take(project, async () => {
        const path = await resolveProjectFile(project, file);
        for (let tries = 1; await isThere(path); tries++) {
          const read = await saveOf(path);
          const isAsRead = async () => (await saveOf(path)) === read;
          try {
            const drawing = await change(path);
            if (drawing === null) return true;
            if (file === "score.svg") await maybeSnapshotScore(project);
            await replaceFile(path, drawing, async () => {
              if (!(await isAsRead())) throw new Error(`${file} is just being saved by another program.`);
            });
            if (file === "score.svg") written.set(project, Buffer.from(drawing));
            return true;
          } catch (error) {
            if (tries === MOST_TRIES || (await isAsRead())) throw error;
          }
        }
        return false;
      }),
    replace: (project, file, place) =>
      turns.take(project, async () => {
        if (file === "score.svg") await forgetWritten(project);
        await place();
      }),
    saveVersion: (project, label) =>
      turns.take(project, async () => {
        const score = await readIfThere(await resolveProjectFile(project, "score.svg"));
        if (score) await addVersion(project, score, label);
        return score !== null;
      }),
    restore: (project, file) =>
      turns.take(project, async () => {
        const known = (await versions(project)).some((version) => version.file === file);
        if (!known) return false;
        const score = await readFile(await resolveProjectFile(project, "versions", file));
        await forgetWritten(project);
        await replaceFile(await resolveProjectFile(project, "score.svg"), score);
        return true;
      }),
  };
}

async function readIfThere(path: string): Promise<Buffer | null> {
  return readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw error;
  });
}
