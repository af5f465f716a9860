import { cuesIn, writtenUid } from "../../parser/cueId.ts";
import { withParameter } from "../../parser/cueParameters.ts";

/** Begins the names by which what sounds of a contribution is found. */
export const UIDS = {
  ...{ audio: "trigger-", audioPool: "trigger-" },
  ...{ audioImpulse: "trigger-impulse-", synth: "trigger-synth-" },
} as const;

/**
 * A cue that was written by hand for a contribution, under the contribution's own name. One that its writer has chosen
 * stays: other cues may speak of it.
 */
export function withOwnUid(text: string, id: string): string {
  const [cue, ...others] = cuesIn(text);
  if (!cue) return text;
  const chosen = writtenUid(cue);
  if (chosen && !chosen.startsWith(UIDS.audio)) return text;
  const kind = cue.slice(0, cue.indexOf("(")).trim();
  const uid = kind in UIDS ? UIDS[kind as keyof typeof UIDS] : UIDS.audio;
  return [withParameter(cue, "uid", `${uid}${id}`), ...others].join(" ");
}
