import { fetchSteadily } from "../../files/fetchSteadily.ts";
import { rereadPreferences } from "../../files/preferencesFile.ts";
import { rereadUseFolder, usesFolder } from "../../score/macros/fragmentFolders.ts";
import { rereadPageBlocks, usesBlock } from "../../score/macros/reuseBlocks.ts";
import { project, projectPath } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { refreshPages } from "../open/openProject.ts";

/** The project's pages, blocks and settings, each with the save that this screen knows. */
let known: Readonly<Record<string, string>> = {};

/**
 * Follows what happens to the files beside the drawings on the screen. Answers which of these would look otherwise if
 * they were opened now, since they show something out of such a file.
 */
export async function followFilesBeside(shown: readonly Element[]): Promise<readonly Element[]> {
  const before = known;
  const now = await readSaves();
  if (!now || before !== known) return [];
  known = now;
  const changed = [...new Set([...Object.keys(before), ...Object.keys(now)])].filter(
    (file) => before[file] !== now[file],
  );
  if (changed.some((file) => isPage(file) && file in before !== file in now)) await refreshPages();
  // Whoever edits them by hand has no page that would tell the others.
  if (changed.includes("preferences.json")) await rereadPreferences();
  const pages = changed.filter(isPage);
  const folders = new Set(changed.flatMap((file) => (file.startsWith("blocks/") ? folderOf(file) : [])));
  const rereads = await Promise.all([...pages.map(rereadPage), ...Array.from(folders, rereadFolder)]);
  return shown.filter((drawing) => rereads.some((isOther) => isOther(drawing)));
}

const isPage = (file: string): boolean => file.startsWith("pages/");

async function rereadPage(file: string): Promise<(drawing: Element) => boolean> {
  const address = projectPath("") + file.split("/").map(encodeURIComponent).join("/");
  // A page that has gone takes no block away from whoever plays with it.
  const names = await rereadPageBlocks(address).catch(() => []);
  return (drawing) => usesBlock(drawing, names);
}

/** Within the folder of all blocks. */
const folderOf = (file: string): string => file.split("/").slice(1, -1).join("/");

async function rereadFolder(folder: string): Promise<(drawing: Element) => boolean> {
  const isOther = await rereadUseFolder(folder);
  return (drawing) => isOther && usesFolder(drawing, folder);
}

/** Null while the server does not answer, and for a project that it does not have. */
async function readSaves(): Promise<Readonly<Record<string, string>> | null> {
  const address = `/api/project/${encodeURIComponent(project.currentProject ?? "")}/drawings`;
  const answer = await fetchSteadily(address).catch(() => null);
  return answer?.ok ? answer.json() : null;
}

// Before any of them is read: what is saved from then on is seen.
onProject("opening", async () => {
  known = {};
  known = (await readSaves()) ?? known;
});
