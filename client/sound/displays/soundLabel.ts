/*
 * Turns what a cue asks for into the two texts of a label, a header and details. A sounding voice
 * takes the same path as a file: its live values are first laid over its request.
 */
import {
  buildAudioInfoDetails,
  buildAudioInfoHeader,
  getPlaybackClientsFromEl,
} from "../labels/waveformTexts.ts";
import type { AudioRequest } from "../voices/audioRequest.ts";
import type { AudioVoice } from "../voices/audioVoice.ts";
import { numberIn, stepsOf } from "../voices/steps.ts";
import type { Label } from "./label.ts";

/** What a waveform says of a voice, with the values that it has by now. */
export function voiceLabel({ order, _live }: AudioVoice): Label {
  const { amp, loop, speed, pan, fadeIn, fadeOut, out, filename } = _live;
  // The fade is emptied on purpose: soundLabel prefers it to fadeIn and fadeOut, so one left from
  // the request would hide the live values.
  const values = { amp, loop, speed, pan, fadeIn, fadeOut, in: _live.in, out, fade: undefined };
  // The order of the spreads matters: live values come last and win, even where they are
  // undefined.
  return soundLabel({ ...order.request, ...values }, filename, order.element);
}

/** What a waveform says of a file that a cue plays. */
export function soundLabel(request: AudioRequest, filename: string, element: Element | null): Label {
  const { audioObjectType, audioObjectLabel, amp, loop, pan } = request;
  const playbackClients = getPlaybackClientsFromEl(element);
  // A fade stands for both ends: with fade 2 and fadeIn 5, both read 2. Pitch is used only where
  // speed is null or undefined, and a poly of 1 is left out.
  return {
    header: buildAudioInfoHeader({ audioObjectType, audioObjectLabel, filename, playbackClients }),
    details: buildAudioInfoDetails({
      amp,
      loop,
      pan,
      speed: request.speed ?? request.pitch,
      inPt: stepsOf(request.in).first,
      outPt: numberIn(request.out),
      fadeIn: numberIn(request.fade ?? request.fadeIn),
      fadeOut: numberIn(request.fade ?? request.fadeOut),
      poly: numberIn(request.poly) === 1 ? undefined : numberIn(request.poly),
    }),
  };
}
