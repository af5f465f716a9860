import { type Drawing, readDrawing } from "../../../../common/drawing/drawing.ts";
import { decodeDrawing } from "../../../../common/drawing/drawingText.ts";
import { localProjectFS } from "../../../files/localProjectFS.ts";
import { suppressScoreReload } from "../../../projects/saved/scoreWatcher.ts";

/** Gives a drawing in a folder of this machine a new text. */
export async function rewriteHere(file: string, rewrite: (drawing: Drawing) => string): Promise<void> {
  // What the server keeps is known by its text, so that another's save in the same moment is not passed over.
  suppressScoreReload();
  const { text, encode } = decodeDrawing(new Uint8Array(await localProjectFS.readArrayBuffer(file)), file);
  await localProjectFS.writeBytes(file, encode(rewrite(readDrawing(text))));
}
