/** Knows what the page has done to drawings, and what of it another program has written over since. */
import { readFile } from "node:fs/promises";
import {
  type EditNote,
  editsOfCues,
  isInPlaceOf,
  type SavedCues,
  type SavedEdit,
  withNote,
} from "../../../client/parser/edits/savedEdits.ts";
import { IN_ONE_GO } from "../../limits.ts";
import type { ProjectPaths } from "../projectPaths.ts";
import { replaceFile } from "../replaceFile.ts";
import { saveOf } from "./saveOf.ts";

interface WatchedDrawing {
  /** The save that this server made or has looked at last. */
  readonly save: string;
  readonly edits: readonly SavedEdit[];
}

/** The form in which older servers have written it. */
interface WatchedCues {
  readonly save: string;
  readonly saved: SavedCues;
  readonly lost: SavedCues;
}

/** By the drawing's name in its project. */
type WatchedDrawings = Readonly<Record<string, WatchedDrawing | WatchedCues>>;

/** Finds which of these edits a drawing has lost. */
export type FindLost = (
  file: string,
  path: string,
  edits: readonly SavedEdit[],
) => Promise<readonly SavedEdit[]>;

export interface LostEdits {
  /** What a drawing has lost. */
  of(project: string, file: string): Promise<readonly SavedEdit[]>;
  /** To be called when this server has written a drawing that it had looked at before. */
  written(project: string, file: string, note?: EditNote): Promise<void>;
  /** An earlier state has come back on purpose: what it has not is no loss. */
  wentBack(project: string, file: string): Promise<void>;
  /** Another program has taken these cues and names from their shapes, unlike anything that was saved here. */
  missed(project: string, file: string, taken: readonly SavedEdit[]): Promise<void>;
  /** Forgets what a drawing has lost: nobody misses it. */
  leave(project: string, file: string): Promise<void>;
}

/** The last ones of very many: all are read again at each edit. The first are the most likely to be safe. */
function latest(edits: readonly SavedEdit[]): readonly SavedEdit[] {
  let bytes = 0;
  const tooMuch = edits.findLastIndex((edit) => {
    bytes += JSON.stringify(edit).length;
    return bytes > IN_ONE_GO.bytes / 2;
  });
  return edits.slice(tooMuch + 1);
}

export function watchSavedEdits({ resolveProjectFile }: ProjectPaths, findLost: FindLost): LostEdits {
  const placeOf = (project: string) => resolveProjectFile(project, ".saved-cues.json");

  async function read(project: string): Promise<WatchedDrawings> {
    const text = await readFile(await placeOf(project), "utf8").catch(() => "{}");
    try {
      return JSON.parse(text);
    } catch {
      return {};
    }
  }

  async function find(project: string, file: string): Promise<WatchedDrawing | undefined> {
    const drawings = await read(project);
    const drawing = Object.hasOwn(drawings, file) ? drawings[file] : undefined;
    if (!drawing || "edits" in drawing) return drawing;
    return { save: drawing.save, edits: editsOfCues({ ...drawing.saved, ...drawing.lost }) };
  }

  async function write(project: string, file: string, drawing: WatchedDrawing): Promise<void> {
    const edits = latest(drawing.edits);
    const drawings = { ...(await read(project)), [file]: { ...drawing, edits } };
    // The drawing itself is saved, which is what counts.
    await replaceFile(await placeOf(project), JSON.stringify(drawings)).catch((error) =>
      console.warn(`[DSLEdit] ${project} would not miss what was saved in it:`, error),
    );
  }

  /** What has become of the edits, should another program have saved the drawing. What that has, is safe. */
  async function look(project: string, file: string): Promise<WatchedDrawing | undefined> {
    const known = await find(project, file);
    if (!known) return undefined;
    const path = await resolveProjectFile(project, file);
    const save = await saveOf(path).catch(() => known.save);
    if (save === known.save) return known;
    const edits = (await findLost(file, path, known.edits)).filter(({ lost }) => lost);
    const looked = { save, edits };
    await write(project, file, looked);
    return looked;
  }

  return {
    of: async (project, file) => (await look(project, file))?.edits.filter(({ lost }) => lost) ?? [],
    async written(project, file, note = { saved: [], removed: [] }) {
      const known = await find(project, file);
      const edits = withNote(known?.edits ?? [], note);
      if (!known && edits.length === 0) return;
      await write(project, file, { save: await saveOf(await resolveProjectFile(project, file)), edits });
    },
    async wentBack(project, file) {
      const known = await find(project, file);
      if (!known) return;
      const path = await resolveProjectFile(project, file);
      const edits = (await findLost(file, path, known.edits)).filter(({ lost }) => !lost);
      await write(project, file, { save: await saveOf(path), edits });
    },
    async missed(project, file, taken) {
      const edits = (await look(project, file))?.edits ?? [];
      const others = taken.flatMap((one) =>
        edits.some((known) => isInPlaceOf(one, known)) ? [] : { ...one, lost: "again" as const },
      );
      const save = await saveOf(await resolveProjectFile(project, file));
      await write(project, file, { save, edits: [...edits, ...others] });
    },
    async leave(project, file) {
      const known = await look(project, file);
      if (known) await write(project, file, { ...known, edits: known.edits.filter(({ lost }) => !lost) });
    },
  };
}
