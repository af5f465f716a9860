import { reachFile } from "../../files/projectFiles.ts";
import { noteProblem } from "../../score/problems.ts";
import { drawingScope, projectPath } from "../../state/project.ts";

const KNOWN_ENDING = /\.(?:mp4|webm|ogg|mov|m4v)$/i;

function withEnding(file: string): string {
  return KNOWN_ENDING.test(file) ? file : `${file}.mp4`;
}

/** The address of a video: in the project, else among those of all projects. */
export async function findVideo(file: string): Promise<string> {
  const drawing = drawingScope();
  const name = withEnding(file);
  const path = name.split("/").map(encodeURIComponent).join("/");
  const own = projectPath("video") + path;
  const local = await reachFile(own);
  if (local !== own || (await isServed(own))) return local;
  const shared = `shared/video/${path}`;
  if (await isServed(shared)) return shared;
  console.error(
    `[cueVideo] ❌ "${name}" not found — looked in ${own} and ${shared}. Check the exact letters and case of the file name, or copy the file into the project's video folder with the Browse button of the cue editor's video file field.`,
  );
  noteProblem(own, `the film “${name}” is not in the folder video of the project.`, drawing);
  return own;
}

function isServed(address: string): Promise<boolean> {
  return fetch(address, { method: "HEAD" }).then(
    ({ ok }) => ok,
    () => false,
  );
}
