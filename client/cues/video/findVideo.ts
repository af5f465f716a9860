import { addressToShow } from "../../files/keptFiles.ts";
import { noteProblem } from "../../score/problems.ts";
import { drawingScope, projectPath } from "../../state/project.ts";

const KNOWN_ENDING = /\.(?:mp4|webm|ogg|mov|m4v)$/i;

function withEnding(file: string): string {
  return KNOWN_ENDING.test(file) ? file : `${file}.mp4`;
}

/** In the project, and among the films of all projects. */
export function placesOfVideo(file: string): [own: string, shared: string] {
  const path = withEnding(file).split("/").map(encodeURIComponent).join("/");
  return [projectPath("video") + path, `shared/video/${path}`];
}

/** The address of a video: in the project, else among those of all projects. */
export async function findVideo(file: string): Promise<string> {
  const drawing = drawingScope();
  const name = withEnding(file);
  const [own, shared] = placesOfVideo(file);
  for (const place of [own, shared]) {
    const here = await addressToShow(place);
    if (here !== place) return here;
  }
  for (const place of [own, shared]) if (await isServed(place)) return place;
  console.error(
    `[cueVideo] ❌ "${name}" not found — looked in ${own} and ${shared}. Check the exact letters and case of the file name, or copy the file into the project's video folder with the Browse button of the cue editor's video file field.`,
  );
  noteProblem(name, `the film “${name}” is not in the folder video of the project.`, drawing);
  return own;
}

function isServed(address: string): Promise<boolean> {
  return fetch(address, { method: "HEAD" }).then(
    ({ ok }) => ok,
    () => false,
  );
}
