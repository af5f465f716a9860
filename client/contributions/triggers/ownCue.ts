import { cuesIn, writtenUid } from "../../parser/cueId.ts";
import { withParameter } from "../../parser/cueParameters.ts";

/** Begins the names by which what sounds of a contribution is found. */
export const UIDS = {
  audio: "trigger-",
  audioPool: "trigger-",
  audioImpulse: "trigger-impulse-",
  synth: "trigger-synth-",
} as const;

/** A cue that was written by hand for a contribution, as that one's own; `isBare` for one that shows no waveform. */
export function asOwnCue(text: string, id: string, isBare = false): string {
  const [cue, ...others] = cuesIn(text);
  const kind = cue?.slice(0, cue.indexOf("(")).trim() ?? "";
  if (!cue || !(kind in UIDS)) return text;
  const chosen = writtenUid(cue);
  // A name that its writer has chosen stays: other cues may speak of it.
  const isNamed = chosen && !chosen.startsWith(UIDS.audio);
  const named = isNamed ? cue : withParameter(cue, "uid", `${UIDS[kind as keyof typeof UIDS]}${id}`);
  return [isBare ? withParameter(named, "waveform", "none") : named, ...others].join(" ");
}
