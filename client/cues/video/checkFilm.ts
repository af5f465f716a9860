import { faultOf } from "../../files/mediaFaults.ts";
import { noteForeignFile, noteProblem } from "../../score/problems.ts";
import { drawingScope } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { findVideo } from "./findVideo.ts";

/** Milliseconds that a film may take to show what it is. Some phones read none before it plays. */
const PATIENCE_MS = 5000;

/** Devices read few films at a time, and the score needs its sounds first. */
let turn: Promise<unknown> = Promise.resolve();

/** Films of the open project, by their addresses. */
const checked = new Set<string>();
onProject("opening", () => checked.clear());

/** Tells now, and not in the concert, of a film that is missing or that this device can't play. */
export async function checkFilm(file: string): Promise<void> {
  const drawing = drawingScope();
  const address = await findVideo(file);
  if (checked.has(address)) return;
  checked.add(address);
  const check = turn.then(async () => {
    if (drawing?.signal.aborted || (await isPlayable(address))) return;
    const head = await fetch(address, { headers: { Range: "bytes=0-63" } });
    // One that is missing has been told of.
    if (!head.ok) return;
    if ((await faultOf(await head.blob())) === "foreign") noteForeignFile(file, drawing);
    else
      noteProblem(
        file,
        `the film “${file}” is damaged, or written in a way that this device can't play. Saved as MP4 (H.264), it plays on all devices.`,
        drawing,
      );
  });
  turn = check.catch((error) => console.warn(`[cueVideo] ${file} could not be checked:`, error));
  await turn;
}

/** False for a film that is refused, or that has no picture here. */
async function isPlayable(address: string): Promise<boolean> {
  const video = document.createElement("video");
  const answer = await new Promise<boolean>((resolve) => {
    const look = () => video.videoWidth > 0 && resolve(true);
    // Some browsers know the picture only a moment after the rest.
    for (const event of ["loadedmetadata", "resize"]) video.addEventListener(event, look);
    video.addEventListener("error", () => resolve(false));
    setTimeout(() => resolve(video.readyState === 0 || video.videoWidth > 0), PATIENCE_MS);
    video.preload = "metadata";
    video.src = address;
  });
  video.removeAttribute("src");
  video.load();
  return answer;
}
