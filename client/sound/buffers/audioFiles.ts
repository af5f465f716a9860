import { makeListeners } from "../../core/listeners.ts";
import { publish } from "../../core/pageGlobals.ts";
import { folderOf } from "../../files/localProjectFS.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { type DecodeWish, decodeSound, TOO_MUCH } from "./decodeSound.ts";
import { noteOutline, type Outline, outlineOf } from "./outline.ts";
import { SoundFault, tellFault, tellTooLarge } from "./soundFault.ts";
import { fetchSoundFile, isInAudioFolder, readOwnFile, type SoundFile } from "./soundFiles.ts";
import type { Sound } from "./sounds.ts";
import { Tape } from "./tape.ts";
import { traceTape } from "./traceTape.ts";

/**
 * The sounds of the open project. Each stays as the file that it is until the project is left or the file is written
 * again; decoded it takes ten times as much, and `soundsAhead.ts` says how long that stays. They are known by the path
 * that cues write, relative to the project's folder of sounds, with its ending.
 */
export interface KnownSound extends SoundFile {
  readonly outline: Outline;
  /** What its samples take while it is ready to be played. */
  readonly bytes: number;
  /** Null for one that is played as a whole. */
  readonly tape: Tape | null;
}

export const knownSounds = new Map<string, KnownSound>();

/** What can be played at once. A sound that has been let go is found a moment after it was looked for. */
class DecodedSounds extends Map<string, AudioBuffer> {
  override get(filename: string): AudioBuffer | undefined {
    if (!this.has(filename) && knownSounds.has(filename)) void fetchAudioBuffer(filename).catch(() => {});
    return super.get(filename);
  }
}

export const audioBufferCache: Map<string, AudioBuffer> = new DecodedSounds();

const loading = new Map<string, Promise<ReadSound>>();
const forgotten = makeListeners<[filename: string]>("[audio] What was drawn of a file stays:");

/** Called with each file that is another one now or has gone, so that what was made of it goes as well. */
export const onAudioFileForgotten = forgotten.add;

/** Ready to be played. All that ask while it loads wait for the same load; a file that was not found is sought anew. */
export async function fetchAudioBuffer(filename: string): Promise<AudioBuffer> {
  if (audioBufferCache.has(filename)) return audioBufferCache.get(filename)!;
  // Somebody may be looking at it who has no room for its samples.
  return (await load(filename)).buffer ?? fetchAudioBuffer(filename);
}

/** What can be played in this very call. One that `isWhole` has all its samples in memory, however long it is. */
export function soundAtHand(filename: string, isWhole = false): Sound | undefined {
  const tape = isWhole ? null : knownSounds.get(filename)?.tape;
  return tape ?? audioBufferCache.get(filename);
}

export async function openSound(filename: string, isWhole = false): Promise<Sound> {
  if (isWhole) return fetchAudioBuffer(filename);
  const { tape, buffer } = await load(filename, () => true);
  return tape ?? buffer ?? fetchAudioBuffer(filename);
}

export function knownOutline(filename: string): Outline | undefined {
  if (audioBufferCache.has(filename)) return outlineOf(audioBufferCache.get(filename)!);
  const known = knownSounds.get(filename);
  return known?.tape?.outline ?? known?.outline;
}

/** How a sound looks, once that is known: of a tape, it comes later than the sound. */
export interface Surveyed {
  readonly look: Promise<Outline>;
}

export function knownLook(filename: string): Surveyed | undefined {
  const outline = knownOutline(filename);
  return outline && { look: knownSounds.get(filename)?.tape?.look ?? Promise.resolve(outline) };
}

/** Reads a file for its look. It is then ready to be played as well if there is room. */
export async function surveySound(filename: string, hasRoom: DecodeWish["hasRoom"]): Promise<Surveyed> {
  const known = knownLook(filename);
  if (known) return known;
  const { tape, outline } = await load(filename, hasRoom);
  return { look: tape?.look ?? Promise.resolve(outline) };
}

function load(filename: string, hasRoom?: DecodeWish["hasRoom"]): Promise<ReadSound> {
  const begun = loading.get(filename);
  if (begun) return begun;
  const reading = read(filename, hasRoom)
    .then((sound) => {
      // Forgotten meanwhile: whoever waits may play it, but the next to ask gets the new one.
      if (loading.get(filename) === reading) keep(filename, sound);
      return sound;
    })
    .catch((error) => {
      // Said once, however many cues wait for the file.
      console.warn(`[audio] ${filename} cannot be played:`, error);
      if (loading.get(filename) === reading) {
        tellFault(filename, error);
        // The browser may have lost what it kept of the file: the next to ask has it from where it lies.
        knownSounds.delete(filename);
      }
      throw error;
    })
    .finally(() => {
      if (loading.get(filename) === reading) loading.delete(filename);
    });
  loading.set(filename, reading);
  return reading;
}

function keep(filename: string, { buffer, ...sound }: ReadSound): void {
  knownSounds.set(filename, sound);
  if (!buffer) return;
  noteOutline(buffer, sound.outline);
  audioBufferCache.set(filename, buffer);
}

/** Seconds, also of a sound that is not decoded just now. */
export async function lengthOfSound(filename: string): Promise<number> {
  return (knownOutline(filename) ?? (await load(filename, () => true)).outline).duration;
}

/** Only its file stays. A voice that plays it goes on. */
export function letGo(filename: string): void {
  if (knownSounds.has(filename)) audioBufferCache.delete(filename);
  knownSounds.get(filename)?.tape?.letGo();
}

/** For code that writes, replaces or deletes a sound file. */
export function forgetAudioFile(filename: string): void {
  loading.delete(filename);
  audioBufferCache.delete(filename);
  knownSounds.delete(filename);
  forgotten.tell(filename);
}

interface ReadSound extends KnownSound {
  readonly buffer: AudioBuffer | null;
}

async function read(filename: string, hasRoom: DecodeWish["hasRoom"]): Promise<ReadSound> {
  if (!isInAudioFolder(filename))
    throw new SoundFault("missing", `[audio] Not in a folder of sounds: ${filename}`);
  const known = knownSounds.get(filename);
  const decode = async (file: SoundFile) => {
    const { source } = file;
    const tape = known?.tape ?? (source && new Tape(source, traceTape(filename, file, source)));
    // Who looks for room can do without its samples.
    if (tape && hasRoom) return { ...file, outline: tape.outline, bytes: tape.bytes, tape, buffer: null };
    // Of what is long, nobody may have seen more than a line.
    const outline = tape || (known?.bytes ?? 0) > TOO_MUCH ? undefined : known?.outline;
    const decoded = await decodeSound(file.file, { outline, hasRoom });
    if (!tape && decoded.bytes > TOO_MUCH) tellTooLarge(filename, decoded.bytes);
    return { ...file, ...decoded, bytes: tape?.bytes ?? decoded.bytes, tape };
  };
  if (known) return decode(known);
  const own = await readOwnFile(filename);
  if (!own) return decode(await fetchSoundFile(filename));
  try {
    return await decode(own);
  } catch (error) {
    // One that cannot be played here may lie on the server as another.
    const served = await fetchSoundFile(filename).catch(() => null);
    if (!served) throw error;
    return decode(served);
  }
}

/** The project whose sounds these are, and the folder on this machine that it is open from. */
let home: { readonly name: string; readonly folder: unknown } | null = null;

onProject("opening", () => {
  const name = project.currentProject ?? "";
  const folder = folderOf(name);
  // A score that is opened anew, as after each save, has the same sounds.
  if (home?.name === name && home.folder === folder) return;
  home = { name, folder };
  for (const filename of new Set([...audioBufferCache.keys(), ...knownSounds.keys(), ...loading.keys()]))
    forgetAudioFile(filename);
});
publish({ audioBufferCache });
