import {
  buildAudioInfoDetails,
  buildAudioInfoHeader,
  getPlaybackClientsFromEl,
} from "../labels/waveformTexts.ts";
import type { AudioRequest } from "../voices/audioRequest.ts";
import { numberIn, stepsOf } from "../voices/steps.ts";
import type { Label } from "./label.ts";

/** What a waveform says of a file that a cue plays. */
export function soundLabel(request: AudioRequest, filename: string, element: Element | null): Label {
  const { audioObjectType, audioObjectLabel, amp, loop, pan } = request;
  const playbackClients = getPlaybackClientsFromEl(element);
  return {
    header: buildAudioInfoHeader({ audioObjectType, audioObjectLabel, filename, playbackClients }),
    details: buildAudioInfoDetails({
      ...{ filename, amp, loop, pan },
      speed: request.speed ?? request.pitch,
      inPt: stepsOf(request.in).first,
      outPt: numberIn(request.out),
      fadeIn: numberIn(request.fade ?? request.fadeIn),
      fadeOut: numberIn(request.fade ?? request.fadeOut),
    }),
  };
}
