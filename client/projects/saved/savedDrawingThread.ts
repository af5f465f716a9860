/** A thread that reads what somebody has saved: a large drawing would hold up the page that plays it. */
import "../../core/olderBrowsers.ts";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { textOf } from "../../files/textOf.ts";
import { compareDrawings, type DrawingChanges } from "./compareDrawings.ts";

export interface ComparingTask {
  /** The text of the drawing on the screen, empty without one; null for the save that was compared last. */
  readonly shown: string | null;
  /** Of the saved one. */
  readonly address: string;
}

/** `changes` is null for another drawing altogether. */
export type ComparingAnswer = { readonly changes: DrawingChanges | null } | { readonly damage: string };

let last = "";

addEventListener("message", async ({ data }: MessageEvent<ComparingTask>) => {
  // The server may be away for a moment.
  const saved = await read(data.address).catch(() => null);
  postMessage(saved === null ? null : compare(data, saved));
});

async function read(address: string): Promise<string> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(answer.statusText);
  return textOf(answer);
}

function compare({ shown }: ComparingTask, saved: string): ComparingAnswer {
  const before = shown ?? last;
  last = saved;
  try {
    const drawing = readDrawing(saved);
    return { changes: before ? compareDrawings(readDrawing(before), drawing) : null };
  } catch (error) {
    return { damage: String(error) };
  }
}
