/**
 * A process beside the server, for work that would hold up the room's clock. A file can be made to fill the memory of
 * what reads it: then this process ends, and neither the server nor other work with it.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { join } from "node:path";
import { appFolder } from "./appFolder.ts";

/** The process ends when it had nothing to do for so long: what it has read before still takes memory. */
const IDLE_MS = 60_000;

interface Asked<Task, Answer> {
  readonly task: Task;
  resolve(answer: Answer): void;
  reject(error: Error): void;
}

/** The process has ended over this piece of work, which took more than its memory. */
export class WorkFailed extends Error {
  override readonly message = "It takes more memory than there is for it.";
}

/** The exit code of a process that could not begin, or has a fault of its own. */
const FAULTY = 1;

/** Starts with the first task. `script` is one of the build's, and `memory` in bytes. */
export function workBeside<Task, Answer>(script: string, memory: number): (task: Task) => Promise<Answer> {
  let worker: ChildProcess | null = null;
  let idle: NodeJS.Timeout | undefined;
  let lastId = 0;
  /** By number, in the order in which they were given. */
  const waiting = new Map<number, Asked<Task, Answer>>();

  function start(): ChildProcess {
    const limit = `--max-old-space-size=${Math.round(memory / 2 ** 20)}`;
    const started = spawn(process.execPath, [limit, join(appFolder, "dist/server", script)], {
      serialization: "advanced",
      stdio: ["ignore", "ignore", "ignore", "ipc"],
      windowsHide: true,
    });
    started.unref();
    started.on("message", ({ id, answer }: { id: number; answer: Answer }) => {
      waiting.get(id)?.resolve(answer);
      waiting.delete(id);
      if (waiting.size === 0) rest(started);
    });
    started.once("exit", (code) =>
      goOnWithout(started, code === FAULTY ? new Error(`${script} does not run.`) : new WorkFailed()),
    );
    started.once("error", (error) => goOnWithout(started, error));
    return started;
  }

  /** The server need not wait for it when it ends itself. */
  function rest({ channel }: ChildProcess): void {
    channel?.unref();
    idle = setTimeout(() => {
      worker?.disconnect();
      worker = null;
    }, IDLE_MS).unref();
  }

  /** Gives up the first task, which most likely ended the process. The others are for the next one. */
  function goOnWithout(ended: ChildProcess, reason: Error): void {
    if (worker !== ended) return;
    worker = null;
    for (const [id, { reject }] of waiting) {
      waiting.delete(id);
      reject(reason);
      break;
    }
    for (const [id, { task }] of waiting) give(id, task);
  }

  function give(id: number, task: Task): void {
    clearTimeout(idle);
    worker ??= start();
    worker.channel?.ref();
    // One that has just ended says so itself.
    worker.send({ id, task }, () => {});
  }

  return (task) =>
    new Promise((resolve, reject) => {
      waiting.set(++lastId, { task, resolve, reject });
      give(lastId, task);
    });
}

/** For the process itself. It ends with the server. */
export function doWork<Task, Answer>(work: (task: Task) => Answer | Promise<Answer>): void {
  process.on("message", async ({ id, task }: { id: number; task: Task }) => {
    process.send?.({ id, answer: await work(task) });
  });
  // A terminal says this to both, and the server still brings to an end what has begun.
  for (const signal of ["SIGINT", "SIGHUP"] as const) process.on(signal, () => {});
}
