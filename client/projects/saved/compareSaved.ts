import type { DrawingSource } from "../../score/drawingSource.ts";
import { geometry } from "../../state/geometry.ts";
import type { ComparingAnswer, ComparingTask } from "./savedDrawingThread.ts";

const ADDRESS = "/client/savedDrawingThread.js";

let thread: Worker | null = null;
/** What the thread has read last: a long text is sent there but once. */
let lastRead: DrawingSource | null = null;

/** Has a thread of its own compare a drawing on the screen with what has been saved since. One at a time. */
export async function compareSaved(shown: DrawingSource | null, address: string): Promise<ComparingAnswer> {
  thread ??= new Worker(ADDRESS, { type: "module" });
  const isKnown = shown !== null && shown === lastRead;
  lastRead = null;
  try {
    return await ask(thread, {
      shown: isKnown ? null : (shown?.text ?? ""),
      address,
      isDown: geometry.scrollMode === "vertical",
    });
  } catch (error) {
    thread.terminate();
    thread = null;
    throw error;
  }
}

/** The screen has followed the last save, and this is what it shows. */
export function noteRead(shown: DrawingSource): void {
  lastRead = shown;
}

function ask(asked: Worker, task: ComparingTask): Promise<ComparingAnswer> {
  return new Promise((resolve, reject) => {
    asked.onmessage = ({ data }: MessageEvent<ComparingAnswer | null>) =>
      data ? resolve(data) : reject(new Error("The saved drawing does not arrive"));
    asked.onerror = ({ message }) => reject(new Error(`The saved drawing cannot be compared: ${message}`));
    asked.postMessage(task);
  });
}
