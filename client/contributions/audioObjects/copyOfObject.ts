import { cuesIn } from "../../parser/cueId.ts";
import { withParameter } from "../../parser/cueParameters.ts";
import type { AudioObject } from "./audioObjects.ts";

/** Copies a sound under another id. Where the original's cue names the original, the copy's names the copy. */
export function copyOfObject(object: AudioObject, id: string): AudioObject {
  const { trigger } = object;
  const { synth, dslOverride } = trigger;
  return {
    ...object,
    id,
    trigger: {
      ...trigger,
      ...(synth?.uid && { synth: { ...synth, uid: `synth-${id}` } }),
      ...(dslOverride && { dslOverride: withUid(dslOverride, `trigger-${id}`) }),
    },
  };
}

function withUid(text: string, uid: string): string {
  const [cue = text, ...others] = cuesIn(text);
  return [withParameter(cue, "uid", uid), ...others].join(" ");
}
