import { fetchToShow } from "./keptFiles.ts";
import { textOf } from "./textOf.ts";

const MOST_READINGS = 4;
const PAUSE_MS = 300;

/** Reads a drawing's text. Programs save a large one bit by bit: while it has no end, it is read again. */
export async function readDrawingFile(address: string): Promise<string> {
  for (let readings = 1; ; readings++) {
    const response = await fetchToShow(address);
    if (!response.ok) throw new Error(`the server answered ${response.status}`);
    const text = await textOf(response);
    if (/<\/(?:[\w-]+:)?svg\s*>/.test(text) || readings === MOST_READINGS) return text;
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
}
