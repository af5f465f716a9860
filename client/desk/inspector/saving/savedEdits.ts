import { readDrawing } from "../../../../common/drawing/drawing.ts";
import { askServer } from "../../../core/askServer.ts";
import { storage } from "../../../core/storage.ts";
import { localProjectFS } from "../../../files/localProjectFS.ts";
import { bringBack } from "../../../parser/edits/bringBack.ts";
import { type EditNote, editsOfCues, type SavedEdit, withNote } from "../../../parser/edits/savedEdits.ts";
import type { DrawingSource } from "../../../score/drawingSource.ts";
import { project } from "../../../state/project.ts";
import { rewriteHere } from "./rewriteHere.ts";

/**
 * What has been done to drawings in the page, to be known again when an older copy is saved over it. The server knows
 * that of its own drawings; of a folder on this machine, this browser does.
 */
const KEY = "velmora_savedCues";

/** The notice about what is lost. */
export const LOST_EDITS = "velmora-lost-cues";

const isOpenHere = () => localProjectFS.isActiveForProject(project.currentProject ?? "");
const routeOf = () => `/api/lost-cues/${encodeURIComponent(project.currentProject ?? "")}`;

/** Notes an edit after a save in a folder on this machine. */
export function noteHere(file: string, note: EditNote): void {
  write(file, withNote(read(file), note));
}

/** What a drawing has lost. An id by itself is nothing that anybody would miss. */
export async function lostEditsOf(source: DrawingSource): Promise<readonly SavedEdit[]> {
  const edits = isOpenHere() ? findLost(source) : await askForLost(source);
  return edits.filter(({ lost, change }) => lost && change.edit !== "name-svg-elements");
}

async function askForLost({ file }: DrawingSource): Promise<readonly SavedEdit[]> {
  const route = `${routeOf()}?file=${encodeURIComponent(file)}`;
  return (await askServer<{ lost: readonly SavedEdit[] }>(route)).lost;
}

function findLost({ file, text }: DrawingSource): readonly SavedEdit[] {
  const edits = read(file);
  return edits.length > 0 ? bringBack(readDrawing(text), file, edits).edits : [];
}

/** Does once more what can be done, and lets the rest go. */
export async function saveLostAgain(file: string): Promise<void> {
  if (!isOpenHere()) return void (await askServer(`${routeOf()}/again`, { file }));
  await rewriteHere(file, (drawing) => {
    const { svg, edits } = bringBack(drawing, file, read(file));
    write(
      file,
      edits.flatMap(({ lost, ...edit }) => (lost === "gone" ? [] : edit)),
    );
    return svg;
  });
}

export async function leaveLostEdits(source: DrawingSource): Promise<void> {
  const { file } = source;
  if (!isOpenHere()) return void (await askServer(`${routeOf()}/leave`, { file }));
  write(
    file,
    findLost(source).filter(({ lost }) => !lost),
  );
}

function nameOf(file: string): string {
  return `${KEY} ${project.currentProject}/${file}`;
}

function read(file: string): readonly SavedEdit[] {
  const stored = JSON.parse(storage.get(nameOf(file)) ?? "[]");
  return Array.isArray(stored) ? stored : editsOfCues(stored);
}

function write(file: string, edits: readonly SavedEdit[]): void {
  storage.set(nameOf(file), edits.length > 0 ? JSON.stringify(edits) : null);
}
