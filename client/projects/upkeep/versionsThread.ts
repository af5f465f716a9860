/** A thread that tells versions of the score apart: large drawings would hold up the page that plays. */
import "../../core/olderBrowsers.ts";
import { type Drawing, readDrawing } from "../../../common/drawing/drawing.ts";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { textOf } from "../../files/textOf.ts";
import { compareDrawings } from "../saved/compareDrawings.ts";
import { describeChanges } from "./describeChanges.ts";

/** Two addresses. */
export interface VersionPair {
  readonly before: string;
  readonly version: string;
}

/** The last one that was read: mostly it is one of the next pair. */
let last: { readonly address: string; readonly drawing: Drawing } | null = null;

addEventListener("message", async ({ data: { before, version } }: MessageEvent<VersionPair>) => {
  let isWhole = false;
  try {
    const now = await read(version);
    isWhole = true;
    const former = await read(before);
    last = { address: before, drawing: former };
    postMessage(describeChanges(compareDrawings(former, now)));
  } catch (error) {
    console.warn("[versions] cannot be told apart:", error);
    postMessage(!isWhole && error instanceof RefusedEdit ? "saved with a fault" : "");
  }
});

async function read(address: string): Promise<Drawing> {
  if (last?.address === address) return last.drawing;
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(answer.statusText);
  return readDrawing(await textOf(answer));
}
