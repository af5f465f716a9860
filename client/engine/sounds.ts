import { makeListeners } from "../core/listeners.ts";
import type { CueValue } from "../parser/ast.ts";

/**
 * What sounds under a cue's uid. Each engine of sound keeps its own voices and answers here for them, so that
 * clicks, the playhead and a stop cue reach them all alike.
 */
export interface SoundSource {
  /** The keys that sound now, oldest first: a cue's uid, or the uid, "__" and more for its further voices. */
  readonly keys: () => Iterable<string>;
  /**
   * The uid of the cue that a key belongs to, for a source that knows it: a composer may write "__" into a uid. Left out,
   * the keys tell by what they begin with.
   */
  readonly uidOf?: (key: string) => string;
  /** The element whose cue has begun it; null for what belongs to none. */
  readonly elementOf?: (key: string) => Element | null | undefined;
  /**
   * Fades one out, by its own release when no fade is given: seconds, or a form that the sound reads. From this
   * call on its key is free, though the fade may still be heard.
   */
  readonly stop: (key: string, fade: CueValue | undefined) => void;
  /** Pauses one, or lets it play on; left out by what cannot pause. */
  readonly togglePause?: (key: string) => void;
}

const sources = new Set<SoundSource>();
const stops = makeListeners<[uid: string | null, fade: CueValue | undefined]>(
  "[sounds] What no longer or not yet has a key was not told of a stop:",
);

/**
 * Called at each stop with the uid, or null for all, and its fade: what is still to come under it must not begin, and
 * what fades out already may have to be faster.
 */
export const onSoundsStopped = stops.add;

export function registerSounds(source: SoundSource): void {
  sources.add(source);
}

export function isSounding(uid: string): boolean {
  return soundsOf(uid).length > 0;
}

/** Whether all that sounds under the uid has been begun by other elements, which still carry it. */
export function isSoundOfOthers(uid: string, element: Element): boolean {
  const sounds = soundsOf(uid);
  const isOthers = ({ key, source }: Sound) => {
    const own = source.elementOf?.(key);
    return own?.isConnected === true && own !== element;
  };
  return sounds.length > 0 && sounds.every(isOthers);
}

export function stopSounds(uid: string, fade?: CueValue): void {
  stops.tell(uid, fade);
  for (const sound of soundsOf(uid)) stop(sound, fade);
}

export function stopAllSounds(fade?: CueValue): void {
  stops.tell(null, fade);
  for (const sound of soundingNow()) stop(sound, fade);
}

export function stopOldestSound(uid: string, fade?: CueValue): void {
  const [oldest] = soundsOf(uid);
  if (oldest) stop(oldest, fade);
}

/** Answers false when nothing of the cue can be paused. */
export function togglePause(uid: string): boolean {
  const sound = soundsOf(uid).find(({ source }) => source.togglePause);
  sound?.source.togglePause?.(sound.key);
  return sound !== undefined;
}

/** True for the uid itself and for the keys of its further voices. */
export function isVoiceOf(key: string, uid: string): boolean {
  return key === uid || key.startsWith(`${uid}__`);
}

interface Sound {
  readonly key: string;
  readonly source: SoundSource;
}

function soundsOf(uid: string): Sound[] {
  const isMeant = ({ key, source }: Sound) =>
    source.uidOf ? source.uidOf(key) === uid : isVoiceOf(key, uid);
  return uid ? soundingNow().filter(isMeant) : [];
}

/** A list of its own, since whatever is stopped leaves its source's list. */
function soundingNow(): Sound[] {
  return [...sources].flatMap((source) => Array.from(source.keys(), (key) => ({ key, source })));
}

function stop({ key, source }: Sound, fade: CueValue | undefined): void {
  try {
    source.stop(key, fade);
  } catch (error) {
    console.error(`[sounds] ${key} does not stop:`, error);
  }
}
