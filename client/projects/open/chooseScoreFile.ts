import { resolveScoreFileFromIdentity } from "../../score/layerFilter.ts";
import { chosenScoreFile, offerScoreFiles } from "../../score/scoreFileChoice.ts";

const ONLY_SCORE = "score.svg";

/** Which of the project's scores this performer plays from: the one chosen here, the one of their part, the first. */
export function chooseScoreFile(project: string, files: readonly string[]): string {
  offerScoreFiles(files);
  return chosenScoreFile(project) ?? resolveScoreFileFromIdentity(files) ?? files[0] ?? ONLY_SCORE;
}

/** The project's scores, "score.svg" first. */
export async function listScoreFiles(project: string): Promise<readonly string[]> {
  try {
    const response = await fetch(`/api/score-files/${encodeURIComponent(project)}`);
    const files: unknown = response.ok ? await response.json() : [];
    if (Array.isArray(files) && files.length > 0) return files.filter((file) => typeof file === "string");
  } catch (error) {
    console.warn("[loadProject] Could not fetch score file list, using default", error);
  }
  return [ONLY_SCORE];
}
