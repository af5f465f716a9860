/** Knows which cues were saved in the page, and which of them another program has written over since. */
import { readFile } from "node:fs/promises";
import type { CueSaved } from "../../../common/drawing/cueSaved.ts";
import {
  isWrittenOver,
  type SavedCue,
  type SavedCues,
  withSavedCue,
} from "../../../common/drawing/savedCues.ts";
import type { ProjectPaths } from "../projectPaths.ts";
import { replaceFile } from "../replaceFile.ts";
import { saveOf } from "./saveOf.ts";

interface WatchedDrawing {
  /** The save that this server made or has looked at last. */
  readonly save: string;
  readonly saved: SavedCues;
  readonly lost: SavedCues;
}

/** By the drawing's name in its project. */
type WatchedDrawings = Readonly<Record<string, WatchedDrawing>>;

/** What stands by now in the cue texts of these elements of a drawing. */
export type ReadCues = (
  file: string,
  path: string,
  keys: readonly string[],
) => Promise<Readonly<Record<string, string>>>;

export interface LostCues {
  /** Those that a drawing has lost, as they were. */
  of(project: string, file: string): Promise<SavedCues>;
  /** To be called when this server has written a drawing that it had looked at before. */
  written(project: string, file: string, cue?: CueSaved): Promise<void>;
  /** An earlier state has come back on purpose: what it has not is no loss. */
  wentBack(project: string, file: string): Promise<void>;
  /** Nobody misses them. */
  leave(project: string, file: string): Promise<void>;
}

export function watchSavedCues({ resolveProjectFile }: ProjectPaths, readCues: ReadCues): LostCues {
  const placeOf = (project: string) => resolveProjectFile(project, ".saved-cues.json");

  async function read(project: string): Promise<WatchedDrawings> {
    const text = await readFile(await placeOf(project), "utf8").catch(() => "{}");
    try {
      return JSON.parse(text);
    } catch {
      return {};
    }
  }

  async function write(project: string, file: string, drawing: WatchedDrawing): Promise<void> {
    const drawings = { ...(await read(project)), [file]: drawing };
    // The drawing itself is saved, which is what counts.
    await replaceFile(await placeOf(project), JSON.stringify(drawings)).catch((error) =>
      console.warn(`[DSLEdit] ${project} would not miss its cues:`, error),
    );
  }

  /** What has become of the cues, should another program have saved the drawing. Once it has one, that is safe. */
  async function look(project: string, file: string): Promise<WatchedDrawing | undefined> {
    const drawings = await read(project);
    const known = Object.hasOwn(drawings, file) ? drawings[file] : undefined;
    if (!known) return undefined;
    const path = await resolveProjectFile(project, file);
    const save = await saveOf(path).catch(() => known.save);
    if (save === known.save) return known;
    const cues = { ...known.saved, ...known.lost };
    const now = await readCues(file, path, Object.keys(cues));
    const lost = keep(cues, (cue, key) => isWrittenOver(cue, now[key]));
    const looked = { save, saved: {}, lost };
    await write(project, file, looked);
    return looked;
  }

  return {
    of: async (project, file) => (await look(project, file))?.lost ?? {},
    async written(project, file, cue) {
      const known = (await read(project))[file];
      if (!known && !cue) return;
      const { saved = {}, lost = {} } = known ?? {};
      const save = await saveOf(await resolveProjectFile(project, file));
      if (!cue) return write(project, file, { save, saved, lost });
      const { [cue.key]: found, ...others } = lost;
      const before = found ? { ...saved, [cue.key]: found } : saved;
      await write(project, file, {
        save,
        saved: withSavedCue(before, cue),
        lost: others,
      });
    },
    async wentBack(project, file) {
      const known = (await read(project))[file];
      if (!known) return;
      const path = await resolveProjectFile(project, file);
      const now = await readCues(file, path, Object.keys(known.saved));
      const saved = keep(known.saved, ({ cue }, key) => now[key] === cue);
      await write(project, file, { save: await saveOf(path), saved, lost: {} });
    },
    async leave(project, file) {
      const known = await look(project, file);
      if (known) await write(project, file, { ...known, lost: {} });
    },
  };
}

function keep(cues: SavedCues, isKept: (cue: SavedCue, key: string) => boolean): SavedCues {
  return Object.fromEntries(Object.entries(cues).filter(([key, cue]) => isKept(cue, key)));
}
