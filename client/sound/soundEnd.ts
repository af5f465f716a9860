import { cueUid } from "../engine/cueUid.ts";
import { stopSounds } from "../engine/sounds.ts";
import type { CueAst, CueValue } from "../parser/ast.ts";
import { soundStateOf } from "./soundState.ts";

/** Ends all that an element's cue sounds, and what of it still waits to begin. */
export function endSound(cue: CueAst, element: Element, fade?: CueValue): void {
  soundStateOf(element).spread += 1;
  stopSounds(cueUid(cue, element), fade);
}

/** The fade that a cue of the audio family asks for at its end: seconds, or a form that the sound reads. */
export function writtenFadeOut(cue: CueAst): CueValue | undefined {
  switch (cue.type) {
    case "cueAudio":
      return cue.params["fadeOut"] ?? cue.params["fade"];
    case "cueAudioPool":
    case "cueAudioImpulse":
      return cue.params["fadeOut"];
    default:
      return undefined;
  }
}
