import { defineCue } from "../../engine/defineCue.ts";
import type { CueOf } from "../../parser/ast.ts";
import { noteUnreadableCue } from "../../score/unreadableCues.ts";
import { ensureAudioExtension } from "../../sound/buffers/audioExtension.ts";
import { fetchAudioBuffer } from "../../sound/buffers/audioFiles.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { prepareEffects } from "../../sound/graph/voiceEffects.ts";
import { hasNoWaveform, primeAudioOverlay } from "../../sound/labels/voiceBoxes.ts";
import type { AudioRequest } from "../../sound/voices/audioRequest.ts";
import { handleAudioCue } from "../../sound/voices/playAudio.ts";

/** `audio(src:bell.wav, amp:0.5, fadeIn:2)` plays a file of the project's sounds. */
defineCue("cueAudio", {
  prime({ cue, element }) {
    prepareEffects(sharedAudioCtx, cue.params);
    if (hasNoWaveform(cue.params["waveform"])) primeAudioOverlay(element, cue.params);
    return load(cue);
  },
  fire: (cue, firing) => handleAudioCue(requestOf(cue), firing),
});

/** The score opens once its sounds are there, also without one that is missing. */
async function load({ src }: CueOf<"cueAudio">): Promise<void> {
  const filename = ensureAudioExtension(String(src ?? ""));
  if (!filename) return;
  try {
    await fetchAudioBuffer(filename);
  } catch {
    noteUnreadableCue(filename, `the sound “${filename}” is missing, or is no sound file.`);
  }
}

/** The tree has settled already which of its fades counts. */
function requestOf({ type, params, ...main }: CueOf<"cueAudio">): AudioRequest {
  const { fade, ...others } = params;
  return { ...others, ...main };
}
