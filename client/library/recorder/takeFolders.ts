import { Refusal } from "../../core/askServer.ts";
import { type AudioFolder, pathIn, readAudioFolder } from "../audioFolder.ts";

/** Nobody waits longer for a list before they can record. */
const PATIENCE_MS = 3000;

/** The folders of a project's sounds and the folders in them, as paths. What cannot be read is left out. */
export async function fetchExistingDirectories(project: string): Promise<readonly string[]> {
  const found = new Map<string, readonly string[]>();
  const isLate = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS));
  await Promise.race([collect(project, found), isLate]);
  return [...found].flatMap(([folder, inner]) => [folder, ...inner]);
}

/** The folders at the top come first: one of them may be this device's last. */
async function collect(project: string, found: Map<string, readonly string[]>): Promise<void> {
  if (!project) return;
  const top = await readAudioFolder(project, "").catch((error): AudioFolder => {
    if (!(error instanceof Refusal)) console.warn("[recorder] Could not fetch directories:", error);
    return {};
  });
  const { directories = [] } = top;
  for (const folder of directories) found.set(folder, []);
  for (const folder of directories) {
    const inner = await readAudioFolder(project, folder).catch((): AudioFolder => ({}));
    const names = inner.directories ?? [];
    found.set(
      folder,
      names.map((name) => pathIn(folder, name)),
    );
  }
}
