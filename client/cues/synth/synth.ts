/*
 * Registers the synth cue with its two hooks, both working from the merged arguments of the cue.
 * `prime` readies the tone source and, where one is wanted, the picture at the element; `fire`
 * hands the cue on to `playSynth`. Both start from the same `cueUid`, which ties the picture to
 * its voice.
 */
import { isBy } from "../../core/happening.ts";
import { writtenExtent } from "../../engine/cueRegion.ts";
import { cueUid } from "../../engine/cueUid.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { isObjectTrig } from "../../parser/trigModes.ts";
import { renderScope } from "../../sound/displays/oscilloscope.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { hasNoWaveform } from "../../sound/labels/voiceBoxes.ts";
import { displayOf, lookOf } from "./showSynth.ts";
import "./synthMessages.ts";
import { playSynth } from "./synthVoices.ts";
import { prepareSource } from "./toneSource.ts";

/** `synth(freq:Pseq(~A4, ~C5), dur:0.25, wave:triangle)` sounds without a file. */
defineCue("cueSynth", {
  prime({ cue, element }) {
    const params = lastOfEach(cue.args);
    const { overlay = 2, waveform, trig, wave } = params;
    prepareSource(sharedAudioCtx, String(wave));
    // A left-out `overlay` counts as 2, so a picture is the usual case. The source has been
    // prepared by now, so a cue without a picture is still ready to sound.
    if (Number(overlay) <= 0 || hasNoWaveform(waveform)) return undefined;
    renderScope({
      uid: displayOf(cueUid(cue, element)),
      element,
      target: waveform,
      extent: writtenExtent(cue) > 0 || isObjectTrig(trig) ? null : undefined,
      ...lookOf(params, element),
    });
    return undefined;
  },
  fire: (cue, { element, missed }) =>
    playSynth({
      uid: cueUid(cue, element),
      params: lastOfEach(cue.args),
      element,
      isByHand: isBy("hand"),
      missed,
    }),
});
