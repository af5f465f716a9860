import { publish } from "../../core/pageGlobals.ts";
import { makePageEvent } from "../../core/windowEvents.ts";
import { isVoiceOf, onSoundsStopped, registerSounds } from "../../engine/sounds.ts";
import type { CueValue } from "../../parser/ast.ts";
import { onPanic, PANIC_FADE } from "../panic.ts";

/**
 * What plays a file, or is about to: a cue's only voice under the cue's uid, and each of several under the uid, "__"
 * and more. A voice that fades out has left the list, so that its cue can start anew.
 */
export interface RegisteredVoice {
  /** The key, not the bare uid. */
  readonly uid: string;
  readonly filename: string;
  /** Whose cue has begun it. */
  readonly element?: Element | null;
  /** Its file loads, or its turn has not come. */
  readonly _pending?: true;
  stop(fade?: CueValue): void;
  pause?(): boolean;
  resume?(): boolean;
  isPaused?(): boolean;
}

/** One that has begun, and can be heard also when it is on no list any more. */
export interface RingingVoice extends RegisteredVoice {
  /** It fades out or is silent, and its key is free. */
  readonly isOver: boolean;
  /** Silences it with all its echoes. */
  hush(seconds: number): void;
}

/** Voices that sound, or whose echo does. */
export const ringingVoices = new Set<RingingVoice>();

/** The oldest first. */
export const activeAudioCues = new Map<string, RegisteredVoice>();

export function enlist(voice: RegisteredVoice): void {
  activeAudioCues.set(voice.uid, voice);
}

/** Answers false when the key belongs to another voice by now, or to none. */
export function dismiss(voice: RegisteredVoice): boolean {
  if (activeAudioCues.get(voice.uid) !== voice) return false;
  activeAudioCues.delete(voice.uid);
  announceVoice(voice, "stop");
  return true;
}

/** Any voice has begun or ended, also one without a file. */
export const voiceEvent = makePageEvent<{
  readonly uid: string;
  readonly file: string;
  readonly state: "play" | "stop";
}>("velmora:audio");

export function announceVoice({ uid, filename }: RegisteredVoice, state: "play" | "stop"): void {
  voiceEvent.tell({ uid, file: filename, state });
}

export function voicesOf(uid: string): RegisteredVoice[] {
  return [...activeAudioCues.values()].filter((voice) => isVoiceOf(voice.uid, uid));
}

/** Ends what plays a file, or all files, also what fades out more slowly; pools and processes go on to begin others. */
export function stopAllAudio(file?: string | null, fade: CueValue = 1): void {
  const voices = new Set<RegisteredVoice>([...activeAudioCues.values(), ...ringingVoices]);
  for (const voice of voices) if (!file || voice.filename === file) voice.stop(fade);
}

let made = 0;

/** A key for one of several voices of a uid. */
export function voiceKey(uid: string): string {
  return `${uid}__${Date.now()}_${made++}`;
}

onSoundsStopped((uid, fade) => {
  if (fade === undefined) return;
  for (const voice of ringingVoices)
    if (voice.isOver && (uid === null || isVoiceOf(voice.uid, uid))) voice.stop(fade);
});
onPanic(() => {
  for (const voice of ringingVoices) voice.hush(PANIC_FADE);
});
registerSounds({
  keys: () => activeAudioCues.keys(),
  elementOf: (key) => activeAudioCues.get(key)?.element,
  stop: (key, fade) => activeAudioCues.get(key)?.stop(fade),
  togglePause(key) {
    const voice = activeAudioCues.get(key);
    if (!voice?.resume?.()) voice?.pause?.();
  },
});
publish({ activeAudioCues, stopAllAudio });
