import { cueUid } from "../../engine/cueUid.ts";
import { defineCue, type FoundCue } from "../../engine/defineCue.ts";
import type { CueOf } from "../../parser/ast.ts";
import { noteUnreadableCue } from "../../score/unreadableCues.ts";
import { ensureAudioExtension } from "../../sound/buffers/audioExtension.ts";
import { fetchAudioBuffer, onAudioFileForgotten } from "../../sound/buffers/audioFiles.ts";
import { soundLabel } from "../../sound/displays/soundLabel.ts";
import { renderWaveform } from "../../sound/displays/waveform.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { prepareEffects } from "../../sound/graph/voiceEffects.ts";
import { hasNoWaveform, primeAudioOverlay } from "../../sound/labels/voiceBoxes.ts";
import type { AudioRequest } from "../../sound/voices/audioRequest.ts";
import { handleAudioCue } from "../../sound/voices/playAudio.ts";

/** `audio(src:bell.wav, amp:0.5, fadeIn:2)` plays a file of the project's sounds. */
defineCue("cueAudio", {
  prime({ cue, element }) {
    prepareEffects(sharedAudioCtx, cue.params);
    const filename = ensureAudioExtension(String(cue.src ?? ""));
    const loading = load(filename);
    if (hasNoWaveform(cue.params["waveform"])) primeAudioOverlay(element, cue.params);
    else if (filename) return showFile({ cue, element }, filename, loading);
    return loading.then(() => {});
  },
  fire: (cue, firing) => handleAudioCue(requestOf(cue), firing),
});

/** The score opens once its sounds are there, also without one that is missing. */
async function load(filename: string): Promise<AudioBuffer | null> {
  if (!filename) return null;
  try {
    return await fetchAudioBuffer(filename);
  } catch {
    noteUnreadableCue(
      filename,
      `“${filename}” is not in the folder audio of the project, or is no sound file.`,
    );
    return null;
  }
}

async function showFile(
  { cue, element }: Pick<FoundCue<"cueAudio">, "cue" | "element">,
  filename: string,
  loading: Promise<AudioBuffer | null>,
): Promise<void> {
  const request = requestOf(cue);
  const waveform = renderWaveform({
    uid: cueUid(cue, element),
    element,
    target: request.waveform,
    label: soundLabel(request, filename, element),
  });
  const show = async (file: Promise<AudioBuffer | null>) => {
    const buffer = await file;
    if (buffer) waveform?.showFile(buffer);
  };
  waveform?.scope.add(
    onAudioFileForgotten((changed) => {
      if (changed === filename) void show(load(filename));
    }),
  );
  await show(loading);
}

/** The tree has settled already which of its fades counts. */
function requestOf({ type, params, ...main }: CueOf<"cueAudio">): AudioRequest {
  const { fade, ...others } = params;
  return { ...others, ...main };
}
