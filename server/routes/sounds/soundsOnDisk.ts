import { stat } from "node:fs/promises";
import { join } from "node:path";
import type { FastifyInstance } from "fastify";
import { listFolder } from "../../projects/listFolder.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import { pathNames } from "../replies/staticFiles.ts";
import { isAudioFile } from "./audioFiles.ts";

/**
 * Audio programs write into the folders of projects while pages play from them. The server looks at what pages have
 * asked for, since forty sounds on thirty pages would be many questions.
 */
const LOOK_MS = 2000;
/** Nobody has so many sounds, but anybody can ask for names. */
const MOST = 5000;

export interface SoundsOnDisk {
  readonly paths: ProjectPaths;
  /** Folders that are looked at when a project has no such sound of its own. */
  otherFolders(): readonly string[];
  /** Whether any page has the project open. */
  isOpen(project: string): boolean;
  /** Called with each sound that is there anew, is another one now, or has gone. */
  changed(project: string, path: string): void;
}

interface Watched {
  readonly project: string;
  /** A sound, or a folder from which pages choose one. */
  readonly path: string;
  /** The state of which pages have heard last. */
  known: State;
  /** The state at the last look: a program may still be writing. */
  seen: State;
}

interface State {
  readonly version: string;
  /** Of a folder's sounds. */
  readonly names: readonly string[];
}

export interface FollowedSounds {
  /** Forgets a sound of which pages have been told already: they ask anew for what they need. */
  forget(project: string, path: string): void;
  close(): void;
}

export function followSoundsOnDisk(http: FastifyInstance, sounds: SoundsOnDisk): FollowedSounds {
  const watched = new Map<string, Watched>();
  let timer: NodeJS.Timeout | undefined;
  let isClosed = false;

  http.addHook("onRequest", async ({ url }) => {
    const asked = askedFor(url);
    if (!asked || watched.size >= MOST || watched.has(asked.join("/"))) return;
    const [project, path] = asked;
    const state = await stateOf(sounds, project, path).catch(() => null);
    if (state) watched.set(asked.join("/"), { project, path, known: state, seen: state });
    timer ??= lookSoon();
  });

  async function look(): Promise<void> {
    for (const file of watched.values()) {
      const { project, path, known, seen } = file;
      if (!sounds.isOpen(project)) continue;
      const now = await stateOf(sounds, project, path);
      file.seen = now;
      if (now.version === known.version || now.version !== seen.version) continue;
      file.known = now;
      const names = [...now.names, ...known.names];
      const others = names.filter((name) => !now.names.includes(name) || !known.names.includes(name));
      for (const name of others) sounds.changed(project, `${path}/${name}`);
      if (names.length === 0) sounds.changed(project, path);
    }
  }

  function lookSoon(): NodeJS.Timeout {
    return setTimeout(async () => {
      await look().catch((error) => console.warn("[audio] Sounds on disk cannot be followed:", error));
      if (!isClosed) timer = lookSoon();
    }, LOOK_MS).unref();
  }

  return {
    forget(project, path) {
      const key = `${project}/${path}`;
      for (const known of watched.keys()) if (`${known}/`.startsWith(`${key}/`)) watched.delete(known);
    },
    close() {
      isClosed = true;
      clearTimeout(timer);
    },
  };
}

/** The project, and the path in its folder of sounds; null for any other request. */
function askedFor(url: string): [project: string, path: string] | null {
  const isFile = /^\/scores\/[^/]+\/audio\/./.test(url);
  if (!isFile && !url.startsWith("/api/audio-list/")) return null;
  const names = pathNames(url);
  const [project = "", path] = isFile
    ? [names[1], names.slice(3).join("/")]
    : [names[2], names.slice(3).join("/")];
  return path && (!isFile || isAudioFile(path)) ? [project, path] : null;
}

async function stateOf({ paths, otherFolders }: SoundsOnDisk, project: string, path: string): Promise<State> {
  const own = await paths.resolveProjectFile(project, "audio", path);
  for (const place of [own, ...otherFolders().map((folder) => join(folder, path))]) {
    const found = await stat(place).catch(() => null);
    if (found?.isFile()) return { version: `${found.size} ${Math.floor(found.mtimeMs)}`, names: [] };
    const names = found && (await listFolder(place))?.files.filter(isAudioFile);
    if (names?.length) return { version: names.join("/"), names };
  }
  return { version: "", names: [] };
}
