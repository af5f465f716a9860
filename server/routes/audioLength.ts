import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { appFolder } from "../appFolder.ts";

export interface AudioLength {
  /** Seconds. */
  readonly duration?: number;
  readonly channels?: number;
}

/** What the thread answers. */
export interface MeasuredFile {
  readonly path: string;
  readonly length: AudioLength;
}

/** Null: the thread has ended before. */
type Asked = (length: AudioLength | null) => void;

const known = new Map<string, AudioLength>();
/** Those who wait for a file, by its path. */
const waiting = new Map<string, readonly Asked[]>();
let thread: Worker | null = null;

/** How long a file sounds, by what it says itself. Empty for one that does not say, or is damaged. */
export async function readAudioLength(path: string, size: number, modified: number): Promise<AudioLength> {
  const key = `${modified} ${size} ${path}`;
  const length = known.get(key) ?? (await measureInThread(path));
  if (!length) return {};
  if (known.size > 10_000) known.clear();
  known.set(key, length);
  return length;
}

function measureInThread(path: string): Promise<AudioLength | null> {
  return new Promise((resolve) => {
    const others = waiting.get(path);
    waiting.set(path, [...(others ?? []), resolve]);
    if (others) return;
    thread ??= startThread();
    thread.postMessage(path);
  });
}

function startThread(): Worker {
  const started = new Worker(join(appFolder, "dist/server/audioLengthThread.js"));
  started.unref();
  started.on("message", ({ path, length }: MeasuredFile) => answer(path, length));
  started.on("error", (error) => {
    console.warn("[audio] The lengths of sounds cannot be read:", error);
    thread = null;
    for (const path of waiting.keys()) answer(path, null);
  });
  return started;
}

function answer(path: string, length: AudioLength | null): void {
  const asked = waiting.get(path) ?? [];
  waiting.delete(path);
  for (const tell of asked) tell(length);
}
