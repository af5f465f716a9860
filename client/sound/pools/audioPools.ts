import { publish } from "../../core/pageGlobals.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { onAudioFileForgotten } from "../buffers/audioFiles.ts";
import { isInAudioFolder } from "../buffers/soundFiles.ts";
import { TOP } from "./poolFolder.ts";
import type { AudioPoolState } from "./selectFromPool.ts";

/** The pools of the open project, each with its place in its folder. Cues of one uid share theirs. */
export interface AudioPool extends AudioPoolState {
  /** Folder within the project's folder of sounds. */
  readonly path: string;
}

export interface PoolRequest {
  readonly path: string;
  /** Counts for a pool that is not known yet. */
  readonly mode?: string | undefined;
  /** The open one when left out. */
  readonly project?: string | undefined;
}

export const audioPools = new Map<string, AudioPool>();
const loading = new Map<string, Promise<AudioPool>>();

/** The uid's pool, as long as its cue still names the same folder. */
export function knownPool(uid: string, path: string): AudioPool | null {
  const pool = audioPools.get(uid);
  return pool?.path === path ? pool : null;
}

/** A folder without sounds is asked for again the next time: they may come. */
export function ensureAudioPool(uid: string, request: PoolRequest): Promise<AudioPool> {
  const { path, mode = "shuffle" } = request;
  const known = knownPool(uid, path);
  if (known) return Promise.resolve(known);
  const key = JSON.stringify([uid, path]);
  const begun = loading.get(key);
  if (begun) return begun;
  const load = listFiles(request).then((files) => {
    const pool = { path, files, mode, cursor: 0 };
    if (loading.get(key) !== load) return pool;
    loading.delete(key);
    if (files.length > 0) audioPools.set(uid, pool);
    return pool;
  });
  loading.set(key, load);
  return load;
}

function clearAllPoolCaches(): void {
  console.log(`[audioPool] Cleared ${audioPools.size} cached pools`);
  forgetPools();
}

function forgetPools(): void {
  audioPools.clear();
  loading.clear();
}

async function listFiles({ path, project: name = project.currentProject }: PoolRequest): Promise<string[]> {
  try {
    if (!isInAudioFolder(path)) throw new Error(`Not in the folder of sounds: ${path}`);
    const address = [name ?? "default", ...path.split("/")].map(encodeURIComponent).join("/");
    const response = await fetch(`/api/audio-list/${address}`);
    const { files }: { files?: unknown } = await response.json();
    return Array.isArray(files) ? files.map(String) : [];
  } catch (error) {
    console.warn("[audioPool] Failed to load audio list:", error);
    return [];
  }
}

onProject("opening", forgetPools);
// Written, deleted or new: its folder is listed again, and so is a folder that has come or gone as a whole.
onAudioFileForgotten((path) => {
  const isWithin = (inner: string, outer: string) => outer === TOP || `${inner}/`.startsWith(`${outer}/`);
  for (const [uid, pool] of audioPools) {
    if (isWithin(path, pool.path) || isWithin(pool.path, path)) audioPools.delete(uid);
  }
});
publish({ audioPools, clearAllPoolCaches });
