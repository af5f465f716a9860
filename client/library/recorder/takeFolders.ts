import { Refusal } from "../../core/askServer.ts";
import { type AudioFolder, pathIn, readAudioFolder } from "../audioFolder.ts";

/** Nobody waits longer for a list before they can record. */
const PATIENCE_MS = 3000;

/** The folders of a project's sounds and the folders in them, as paths. What cannot be read is left out. */
export async function fetchExistingDirectories(project: string): Promise<readonly string[]> {
  const found: string[] = [];
  const isLate = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS));
  await Promise.race([collect(project, found), isLate]);
  return [...found];
}

async function collect(project: string, found: string[]): Promise<void> {
  if (!project) return;
  const top = await readAudioFolder(project, "").catch((error): AudioFolder => {
    if (!(error instanceof Refusal)) console.warn("[recorder] Could not fetch directories:", error);
    return {};
  });
  for (const folder of top.directories ?? []) {
    found.push(folder);
    const inner = await readAudioFolder(project, folder).catch((): AudioFolder => ({}));
    found.push(...(inner.directories ?? []).map((name) => pathIn(folder, name)));
  }
}
