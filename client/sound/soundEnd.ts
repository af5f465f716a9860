import { makeListeners } from "../core/listeners.ts";
import { cueUid } from "../engine/cueUid.ts";
import { isSounding, isSoundOfOthers, stopSounds } from "../engine/sounds.ts";
import type { CueAst, CueValue } from "../parser/ast.ts";
import { readWord } from "../parser/cueParameter.ts";
import { scopeOf } from "../state/cueScope.ts";
import { soundStateOf } from "./soundState.ts";

/** Ends all that an element's cue sounds, and what of it still waits to begin. */
export function endSound(cue: CueAst, element: Element, fade?: CueValue): void {
  soundStateOf(element).spread += 1;
  stopSounds(cueUid(cue, element), fade);
}

const cuts = makeListeners<[cut: { readonly uid: string; readonly element: Element }]>(
  "[audio] A sound does not go on with its new cue:",
);

/** Called when a sound has been heard until its cue went, or was written anew. */
export const onSoundCut = cuts.add;

/** What the sound cues of each element say now, with the uids under which they sound. */
const written = new WeakMap<Element, Set<string>>();

/** Ends what a cue sounds when the cue goes. One that is read anew unchanged plays on: a composer has changed another. */
export function endSoundWithCue(cue: CueAst, element: Element, fade: CueValue): void {
  const uid = cueUid(cue, element);
  const text = `${uid} ${JSON.stringify(cue)}`;
  const texts = written.get(element) ?? new Set();
  written.set(element, texts.add(text));
  scopeOf(element).add(() => {
    texts.delete(text);
    queueMicrotask(() => {
      if (texts.has(text)) return;
      soundStateOf(element).spread += 1;
      // A copy that nobody has heard takes nothing with it.
      if (isSoundOfOthers(uid, element)) return;
      const wasHeard = isSounding(uid);
      stopSounds(uid, fade);
      if (wasHeard) cuts.tell({ uid, element });
    });
  });
}

/** Whether a sound goes on to its own end, also where the playhead has left its shape: `lifetime:process`. */
export function outlastsShape(cue: CueAst): boolean {
  const isProcess = cue.type === "cueSynth" || cue.type === "cueAudioImpulse";
  return isProcess && readWord(cue, "lifetime") === "process";
}

/** The fade that a cue of the audio family asks for at its end: seconds, or a form that the sound reads. */
export function writtenFadeOut(cue: CueAst): CueValue | undefined {
  switch (cue.type) {
    case "cueAudio":
      return cue.params["fadeOut"] ?? cue.params["fade"];
    case "cueAudioPool":
    case "cueAudioImpulse":
      return cue.params["fadeout"] ?? cue.params["fadeOut"];
    default:
      return undefined;
  }
}
