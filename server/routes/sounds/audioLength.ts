import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { appFolder } from "../../appFolder.ts";

export interface AudioLength {
  /** Seconds. */
  readonly duration?: number;
  readonly channels?: number;
}

/** What the thread answers. */
export interface MeasuredFile {
  readonly key: string;
  readonly length: AudioLength;
}

/** Null: the thread has ended before. */
type Asked = (length: AudioLength | null) => void;

const known = new Map<string, AudioLength>();
/** Those who wait for a file, by its key: one that is written again meanwhile is another. */
const waiting = new Map<string, readonly Asked[]>();
let thread: Worker | null = null;

/** How long a file sounds, by what it says itself. Empty for one that does not say, or is damaged. */
export async function readAudioLength(path: string, size: number, modified: number): Promise<AudioLength> {
  const key = `${modified} ${size} ${path}`;
  const length = known.get(key) ?? (await measureInThread(key, path));
  if (!length) return {};
  if (known.size > 10_000) known.clear();
  known.set(key, length);
  return length;
}

function measureInThread(key: string, path: string): Promise<AudioLength | null> {
  return new Promise((resolve) => {
    const others = waiting.get(key);
    waiting.set(key, [...(others ?? []), resolve]);
    if (others) return;
    thread ??= startThread();
    thread.postMessage({ key, path });
  });
}

function startThread(): Worker {
  const started = new Worker(join(appFolder, "dist/server/audioLengthThread.js"));
  started.unref();
  started.on("message", ({ key, length }: MeasuredFile) => answer(key, length));
  started.on("error", (error) => {
    console.warn("[audio] The lengths of sounds cannot be read:", error);
    thread = null;
    for (const path of waiting.keys()) answer(path, null);
  });
  return started;
}

function answer(key: string, length: AudioLength | null): void {
  const asked = waiting.get(key) ?? [];
  waiting.delete(key);
  for (const tell of asked) tell(length);
}
