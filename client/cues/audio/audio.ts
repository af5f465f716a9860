/*
 * Prepares and fires cues that play one file of sound. Priming readies the effects, announces the
 * file as expected and shows either a text box or a waveform, whose outline is filled in once the
 * file has been read. That read runs again whenever the file is forgotten, for as long as the
 * element's scope lasts. Firing hands on a flattened request, the same form from which label and
 * waveform are made.
 */
import { cueUid } from "../../engine/cueUid.ts";
import { defineCue } from "../../engine/defineCue.ts";
import type { CueOf } from "../../parser/ast.ts";
import { endProblem, noteProblem } from "../../score/problems.ts";
import { ensureAudioExtension } from "../../sound/buffers/audioExtension.ts";
import { onAudioFileForgotten } from "../../sound/buffers/audioFiles.ts";
import { expectSounds } from "../../sound/buffers/expectedSounds.ts";
import type { Outline } from "../../sound/buffers/outline.ts";
import { SoundFault } from "../../sound/buffers/soundFault.ts";
import { readInTurn } from "../../sound/buffers/soundsAhead.ts";
import { soundLabel } from "../../sound/displays/soundLabel.ts";
import { renderWaveform, type Waveform } from "../../sound/displays/waveform.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { prepareEffects } from "../../sound/graph/voiceEffects.ts";
import { hasNoWaveform, primeAudioOverlay } from "../../sound/labels/voiceBoxes.ts";
import "./sharedVoices.ts";
import type { AudioRequest } from "../../sound/voices/audioRequest.ts";
import { handleAudioCue } from "../../sound/voices/playAudio.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { drawingScope } from "../../state/project.ts";

/** `audio(src:bell.wav, amp:0.5, fadeIn:2)` plays a file of the project's sounds. */
defineCue("cueAudio", {
  prime({ cue, element }) {
    const { params } = cue;
    prepareEffects(sharedAudioCtx, params);
    const isBare = hasNoWaveform(params["waveform"]);
    if (isBare) primeAudioOverlay(element, params);
    const filename = ensureAudioExtension(String(cue.src ?? ""));
    if (!filename) return undefined;
    expectSounds(element, [filename], params);
    const waveform = isBare ? null : showCue(cue, element, filename);
    const show = async () => {
      const outline = await look(filename);
      // Without an outline the waveform stays as it was.
      if (outline) waveform?.showFile(outline);
    };
    scopeOf(element).add(
      onAudioFileForgotten((changed) => {
        if (changed === filename) void show();
      }),
    );
    return show();
  },
  fire: (cue, firing) => handleAudioCue(requestOf(cue), firing),
});

async function look(filename: string): Promise<Outline | null> {
  // Taken before the wait: another drawing may be open by the time the read fails, and the notice
  // belongs to this one.
  const drawing = drawingScope();
  try {
    const outline = await readInTurn(filename);
    endProblem(filename);
    return outline;
  } catch (error) {
    // Every failed read ends in null, but only a file that is not there becomes a notice. A later
    // read that succeeds ends it by the same filename.
    if (error instanceof SoundFault && error.kind === "missing")
      noteProblem(filename, `“${filename}” is not in the folder audio of the project.`, drawing);
    return null;
  }
}

function showCue(cue: CueOf<"cueAudio">, element: Element, filename: string): Waveform | null {
  const request = requestOf(cue);
  const label = soundLabel(request, filename, element);
  return renderWaveform({ uid: cueUid(cue, element), element, target: request.waveform, label });
}

/** The tree has settled already which of its fades counts. */
function requestOf({ type, params, ...main }: CueOf<"cueAudio">): AudioRequest {
  const { fade, ...others } = params;
  // The cue's own fields come last and win over parameters of the same name. A cue with src "a"
  // and the params amp 0.5 and fade 2 becomes amp 0.5 and src "a".
  return { ...others, ...main };
}
