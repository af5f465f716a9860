/** The drawings of all projects. Each change runs as one step, after a copy of the score as it was. */
import { readFile, rm } from "node:fs/promises";
import { basename } from "node:path";
import type { SavedEdit } from "../../../client/parser/edits/savedEdits.ts";
import { NOTHING_TAKEN } from "../../../client/parser/edits/takenBySave.ts";
import type { DrawnPlaces, Move } from "../../../common/drawing/movedAlike.ts";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { VERSION_REASONS } from "../../../common/versionReasons.ts";
import { isThere } from "../isThere.ts";
import type { ProjectPaths } from "../projectPaths.ts";
import { rename } from "../rename.ts";
import { replaceFile } from "../replaceFile.ts";
import { makeTurns } from "../takingTurns.ts";
import { watchSavedEdits } from "./lostEdits.ts";
import { saveOf } from "./saveOf.ts";
import type { DrawingTask, EditedDrawing, Followed } from "./scoreEdits.ts";
import { SEEN_SCORE } from "./seenScore.ts";
import { openVersions, type ScoreVersion } from "./versions.ts";

export interface Scores {
  /**
   * Lets `change` read the drawing at a path and writes what it returns, if anything. It is asked once more
   * when another program has saved the drawing in the meantime. Rejects, with the file as it was, when `change` does.
   * False when there is no such file.
   */
  edit(
    project: string,
    file: string,
    change: (path: string) => Promise<EditedDrawing>,
    /** Tells apart who asks for it. */
    editor?: string,
  ): Promise<boolean>;
  /** Lets `place` put a new file where a drawing may lie; a score that it replaces is saved as a version first. */
  replace(project: string, file: string, place: () => Promise<void>): Promise<void>;
  /** Newest first. */
  versions(project: string): Promise<ScoreVersion[]>;
  /** Copies the score into "versions". False when there is none. */
  saveVersion(project: string, label: string): Promise<boolean>;
  /** Makes a version the score, which is saved as a version first. False when there is no such version. */
  restore(project: string, file: string): Promise<boolean>;
  /** What was done here to a drawing, and what another program has written over since. */
  lostEdits(project: string, file: string): Promise<readonly SavedEdit[]>;
  /** Does it once more, as far as that can be done. */
  bringBack(project: string, file: string, editor: string): Promise<void>;
  /** Lets it go. */
  leaveLostEdits(project: string, file: string): Promise<void>;
  /** Resolves when all that has begun is done, the tidying up behind it as well. */
  ended(): Promise<void>;
}

/** Of an edit, while a drawing program keeps saving the same file. */
const MOST_TRIES = 5;

const TOO_LARGE = 413;

export type EditDrawing = (task: DrawingTask) => Promise<EditedDrawing>;

/** What performers have added to a project's score. It goes with its music, wherever that has gone. */
export interface Added {
  /** The drawings for which its places hold; null where nobody knows. */
  placedOn(project: string): Promise<readonly (DrawnPlaces | null)[]>;
  /** They hold for this one from now on, after the moves since those. */
  placeOn(project: string, drawing: DrawnPlaces, moves: readonly (Move | null)[]): Promise<void>;
}

const NOTHING_ADDED: Added = { placedOn: async () => [], placeOn: async () => {} };

export function openScores(paths: ProjectPaths, editDrawing: EditDrawing, added = NOTHING_ADDED): Scores {
  const { resolveProjectFile } = paths;
  const turns = makeTurns();
  const versions = openVersions(paths);
  const savedEdits = watchSavedEdits(paths, async (file, path, edits) => {
    const { note } = await editDrawing({ edits, file, path });
    return note?.saved ?? [];
  });
  /** Who changed each project's score last. */
  const editors = new Map<string, string>();

  const scoreOf = (project: string) => resolveProjectFile(project, "score.svg");
  /** What was written into the score here, also before the server was started anew. */
  const writtenOf = (project: string) => resolveProjectFile(project, ".score.written.svg");

  async function remember(project: string, score: Uint8Array): Promise<void> {
    await replaceFile(await writtenOf(project), score).catch((error) =>
      console.warn(`[versions] ${project} would not notice that another program writes over it:`, error),
    );
  }

  const seenOf = (project: string) => resolveProjectFile(project, SEEN_SCORE);
  /** Which save that was. */
  const seen = new Map<string, string>();

  /**
   * Another program may have saved the score since: its own, older state over what was written here, or a drawing that
   * has lost its cues. The state before that stays. What performers have added goes with its music.
   */
  async function followSaves(project: string): Promise<void> {
    const path = await scoreOf(project);
    const save = await saveOf(path).catch(() => null);
    if (save !== null && seen.get(project) === save) return;
    const score = await readIfThere(path);
    const written = await readIfThere(await writtenOf(project));
    const former = written ?? (await readIfThere(await seenOf(project)));
    const isAnother = former !== null && !score?.equals(former);
    const formerPath = await (written ? writtenOf(project) : seenOf(project));
    // What is written here moves nothing.
    const mayHaveMoved = isAnother || !seen.has(project);
    const followed =
      score && mayHaveMoved ? await compare(project, path, isAnother ? formerPath : null) : null;
    if (isAnother) {
      if (written) await versions.keep(project, written, VERSION_REASONS.writtenOver);
      const { count, bare, isSlip } = followed?.taken ?? NOTHING_TAKEN;
      if (count > 0) await versions.keep(project, former, isSlip ? VERSION_REASONS.cuesGone : "");
      if (isSlip) await savedEdits.missed(project, "score.svg", bare);
      await rm(await writtenOf(project), { force: true });
    }
    if (score && !former?.equals(score) && !(await paths.isShipped(project)))
      await replaceFile(await seenOf(project), score);
    if (followed?.places) await added.placeOn(project, followed.places, followed.moves);
    if (save !== null) seen.set(project, save);
  }

  /** Rejects while the drawing is still being saved. */
  async function compare(project: string, path: string, former: string | null): Promise<Followed | null> {
    const placedOn = await added.placedOn(project);
    try {
      return (await editDrawing({ former, placedOn, file: "score.svg", path })).followed ?? null;
    } catch (error) {
      if (error instanceof RefusedEdit && error.status === TOO_LARGE) return null;
      throw error;
    }
  }

  const tryToFollow = (project: string) =>
    followSaves(project).catch((error) =>
      console.warn(`[versions] What another program has saved in ${project} is not followed yet:`, error),
    );

  /** What comes next is compared with the score as it is now, like the save of a drawing program. */
  async function awaitAnother(project: string): Promise<void> {
    await rename(await writtenOf(project), await seenOf(project)).catch(() => {});
  }

  /** Nobody waits for it but whoever changes the same project next. */
  function tidyLater(project: string): void {
    turns
      .take(project, () => versions.tidy(project))
      .catch((error) => console.warn(`[versions] ${project} keeps more than it needs:`, error));
  }

  /** Keeps the score as it is now. Where another hand has drawn it than the one that changes it, it stays for good. */
  async function maybeSnapshotScore(project: string, reason = ""): Promise<void> {
    await tryToFollow(project);
    const score = await readIfThere(await scoreOf(project));
    if (!score) return;
    const isFromElsewhere =
      !(await isThere(await writtenOf(project))) && (await versions.list(project)).length > 0;
    await versions.keep(project, score, reason || (isFromElsewhere ? VERSION_REASONS.fromElsewhere : ""));
  }

  async function edit(
    project: string,
    file: string,
    change: (path: string) => Promise<EditedDrawing>,
    editor: string,
  ): Promise<boolean> {
    const isScore = file === "score.svg";
    const isByAnother = editor !== (editors.get(project) ?? editor);
    const edited = await rewrite(await resolveProjectFile(project, file), change, async () => {
      await savedEdits.of(project, file);
      if (isScore) await maybeSnapshotScore(project, isByAnother ? VERSION_REASONS.byAnother : "");
    });
    if (!edited) await paths.refuseAway();
    if (!edited?.bytes) return edited !== null;
    if (isScore) {
      editors.set(project, editor);
      await remember(project, edited.bytes);
      tidyLater(project);
    }
    await savedEdits.written(project, file, edited.note);
    return true;
  }

  return {
    versions: (project) =>
      turns.take(project, async () => {
        await tryToFollow(project);
        return (await versions.list(project)).map(({ file, ts, label, size }) => ({ file, ts, label, size }));
      }),
    edit: (project, file, change, editor = "") =>
      turns.take(project, () => edit(project, file, change, editor)),
    replace: (project, file, place) =>
      turns.take(project, async () => {
        // Some disks ignore the case of letters.
        if (file.toLowerCase() === "score.svg") {
          await maybeSnapshotScore(project, VERSION_REASONS.upload);
          await awaitAnother(project);
        }
        await place();
        tidyLater(project);
      }),
    saveVersion: (project, label) =>
      turns.take(project, async () => {
        const score = await readIfThere(await scoreOf(project));
        if (score) await versions.save(project, score, label);
        tidyLater(project);
        return score !== null;
      }),
    restore: (project, file) =>
      turns.take(project, async () => {
        const score = await versions.read(project, file);
        if (!score) return false;
        await maybeSnapshotScore(project, VERSION_REASONS.wentBack);
        await awaitAnother(project);
        await replaceFile(await scoreOf(project), score);
        await tryToFollow(project);
        await savedEdits.wentBack(project, "score.svg");
        await remember(project, score);
        tidyLater(project);
        return true;
      }),
    lostEdits: (project, file) =>
      turns.take(project, async () => {
        await tryToFollow(project);
        return savedEdits.of(project, file);
      }),
    bringBack: (project, file, editor) =>
      turns.take(project, async () => {
        const edits = await savedEdits.of(project, file);
        const saveAgain = async (path: string): Promise<EditedDrawing> => {
          const { bytes, note } = await editDrawing({ edits, file, path });
          const saved = note?.saved.flatMap(({ lost, ...one }) => (lost === "again" ? one : [])) ?? [];
          return { bytes: saved.length > 0 ? bytes : null, note: { saved, removed: [] } };
        };
        await edit(project, file, saveAgain, editor);
        await savedEdits.leave(project, file);
      }),
    leaveLostEdits: (project, file) => turns.take(project, () => savedEdits.leave(project, file)),
    ended: turns.ended,
  };
}

/** Null when there is no such file. Another program may save it in the meantime: then it is changed as it is by then. */
async function rewrite(
  path: string,
  change: (path: string) => Promise<EditedDrawing>,
  keepFormer: () => Promise<void>,
): Promise<EditedDrawing | null> {
  for (let tries = 1; await isThere(path); tries++) {
    const read = await saveOf(path);
    const isAsRead = async () => (await saveOf(path)) === read;
    try {
      const edited = await change(path);
      if (edited.bytes === null) return edited;
      await keepFormer();
      await replaceFile(path, edited.bytes, async () => {
        if (!(await isAsRead())) throw new Error(`${basename(path)} is just being saved by another program.`);
      });
      return edited;
    } catch (error) {
      if (tries === MOST_TRIES || (await isAsRead())) throw error;
    }
  }
  return null;
}

async function readIfThere(path: string): Promise<Buffer | null> {
  return readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw error;
  });
}
