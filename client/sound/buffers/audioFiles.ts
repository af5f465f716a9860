import { makeListeners } from "../../core/listeners.ts";
import { publish } from "../../core/pageGlobals.ts";
import { localProjectFS } from "../../files/localProjectFS.ts";
import { versionOf } from "../../files/projectFiles.ts";
import { project, projectPath } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { completeTask, registerTask } from "../../ui/loadOverlay.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";

/**
 * Sound files, decoded once and kept until the project is left or the file is written again. They are known by the
 * path that cues write, relative to the project's folder of sounds, with its ending.
 */
export const audioBufferCache = new Map<string, AudioBuffer>();

/** Where each kept file came from, and which save of it. */
export const servedFiles = new Map<string, { readonly address: string; readonly version: string | null }>();

const loading = new Map<string, Promise<AudioBuffer>>();
const forgotten = makeListeners<[filename: string]>("[audio] What was drawn of a file stays:");

/** Called with each file whose buffer has gone, so that what was made of it goes as well. */
export const onAudioFileForgotten = forgotten.add;

/**
 * The file's buffer. Whoever asks while it loads waits for the same load; a file that was not found is sought anew.
 * The project's load stays on the screen until it is there, unless nobody awaits it yet.
 */
export function fetchAudioBuffer(filename: string, { isAwaited = true } = {}): Promise<AudioBuffer> {
  const known = audioBufferCache.get(filename);
  if (known) return Promise.resolve(known);
  const begun = loading.get(filename);
  if (begun) return begun;
  const task = `audio:${filename}`;
  if (isAwaited) registerTask(task);
  const load = read(filename)
    .then((buffer) => {
      // Forgotten meanwhile: whoever waits may play it, but the next to ask gets the new one.
      if (loading.get(filename) === load) audioBufferCache.set(filename, buffer);
      return buffer;
    })
    .catch((error) => {
      // Said once, however many cues wait for the file.
      console.warn(`[audio] ${filename} cannot be played:`, error);
      throw error;
    })
    .finally(() => {
      if (loading.get(filename) === load) loading.delete(filename);
      completeTask(task);
    });
  loading.set(filename, load);
  return load;
}

/** For whoever writes, replaces or deletes a sound file. */
export function forgetAudioFile(filename: string): void {
  loading.delete(filename);
  audioBufferCache.delete(filename);
  servedFiles.delete(filename);
  forgotten.tell(filename);
}

/** False for a name that leads out of the folder. It may come from another performer's page. */
export function isInAudioFolder(filename: string): boolean {
  return !filename.split(/[/\\]/).includes("..");
}

async function read(filename: string): Promise<AudioBuffer> {
  if (!isInAudioFolder(filename)) throw new Error(`[audio] Not in a folder of sounds: ${filename}`);
  if (localProjectFS.isActiveForProject(project.currentProject ?? "")) {
    const bytes = localProjectFS.readArrayBuffer(`audio/${filename}`);
    const local = await bytes.then(decode).catch(() => null);
    if (local) return local;
  }
  const path = filename.split("/").map(encodeURIComponent).join("/");
  let status = 0;
  for (const folder of [projectPath("audio"), "/ext-audio/", "shared/audio/"]) {
    const address = folder + path;
    const response = await fetch(address, { cache: "no-cache" });
    if (response.ok) {
      servedFiles.set(filename, { address, version: versionOf(response) });
      return decode(await response.arrayBuffer());
    }
    status = response.status;
  }
  throw new Error(`[audio] Failed to fetch ${filename}: ${status}`);
}

function decode(bytes: ArrayBuffer): Promise<AudioBuffer> {
  return sharedAudioCtx.decodeAudioData(bytes);
}

onProject("opening", () => {
  for (const filename of new Set([...audioBufferCache.keys(), ...loading.keys()])) forgetAudioFile(filename);
});
publish({ audioBufferCache });
