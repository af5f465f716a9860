import type { CueSaved } from "../../../../common/drawing/cueSaved.ts";
import { type SavedCues, withSavedCue } from "../../../../common/drawing/savedCues.ts";
import { askServer } from "../../../core/askServer.ts";
import { storage } from "../../../core/storage.ts";
import { localProjectFS } from "../../../files/localProjectFS.ts";
import { project } from "../../../state/project.ts";

/**
 * Which cues have been saved, to be known again when an older state of the drawing is saved over them. The server knows
 * those of its own drawings; of a folder on this machine, this browser does.
 */
const KEY = "velmora_savedCues";

/** The notice about those that are lost. */
export const LOST_CUES = "velmora-lost-cues";

const isOpenHere = () => localProjectFS.isActiveForProject(project.currentProject ?? "");
const routeOf = () => `/api/lost-cues/${encodeURIComponent(project.currentProject ?? "")}`;

/** After a save in a folder on this machine. */
export function noteSavedCue(file: string, cue: CueSaved): void {
  write(file, withSavedCue(read(file), cue));
}

/** Those of a drawing that may have been written over; the server sorts out the others. */
export async function savedCuesOf(file: string): Promise<SavedCues> {
  if (isOpenHere()) return read(file);
  return (await askServer<{ cues: SavedCues }>(`${routeOf()}?file=${encodeURIComponent(file)}`)).cues;
}

export async function leaveLostCues(file: string, keys: readonly string[]): Promise<void> {
  if (!isOpenHere()) return void (await askServer(`${routeOf()}/leave`, { file }));
  write(file, Object.fromEntries(Object.entries(read(file)).filter(([key]) => !keys.includes(key))));
}

function nameOf(file: string): string {
  return `${KEY} ${project.currentProject}/${file}`;
}

function read(file: string): SavedCues {
  return JSON.parse(storage.get(nameOf(file)) ?? "{}");
}

function write(file: string, cues: SavedCues): void {
  storage.set(nameOf(file), Object.keys(cues).length > 0 ? JSON.stringify(cues) : null);
}
