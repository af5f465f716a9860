import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { appFolder } from "../../appFolder.ts";
import type { ThreadAnswer } from "./editThread.ts";
import type { BringBackTask, EditedDrawing, EditTask } from "./scoreEdits.ts";

interface Waiting {
  resolve(edited: EditedDrawing): void;
  reject(error: unknown): void;
}

let thread: Worker | null = null;
/** In the order in which the thread will answer. */
const waiting: Waiting[] = [];

/** `editDrawing` in a thread of its own, which starts with the first edit. */
export function editInThread(task: EditTask | BringBackTask): Promise<EditedDrawing> {
  thread ??= startThread();
  thread.postMessage(task);
  return new Promise((resolve, reject) => waiting.push({ resolve, reject }));
}

function startThread(): Worker {
  const started = new Worker(join(appFolder, "dist/server/editThread.js"));
  started.unref();
  started.on("message", (answer: ThreadAnswer) => {
    const asked = waiting.shift();
    if ("edited" in answer) asked?.resolve(answer.edited);
    else asked?.reject(errorOf(answer));
  });
  started.on("error", (error) => {
    thread = null;
    for (const { reject } of waiting.splice(0)) reject(error);
  });
  return started;
}

function errorOf({ error, refusal }: Extract<ThreadAnswer, { error: unknown }>): unknown {
  if (!refusal || !(error instanceof Error)) return error;
  return new RefusedEdit(error.message, refusal.status, refusal.warning);
}
