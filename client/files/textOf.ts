import { encodingOf } from "../../common/drawing/drawingText.ts";

/** A file's text, in the encoding that it names itself: not every drawing program writes UTF-8. */
export async function textOf(file: Response | Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  return new TextDecoder(encodingOf(bytes)).decode(bytes);
}
