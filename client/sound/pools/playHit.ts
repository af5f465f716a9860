import type { CueValue } from "../../parser/ast.ts";
import { fmtNum } from "../labels/valueTexts.ts";
import { hasNoWaveform } from "../labels/voiceBoxes.ts";
import { handleAudioCue } from "../voices/playAudio.ts";
import type { HitValues } from "./drawHit.ts";
import { showHit } from "./poolBox.ts";
import type { FolderCue } from "./poolFolder.ts";
import { kindOf } from "./showPool.ts";

interface Hit extends HitValues {
  readonly uid: string;
  /** Its name in the folder. */
  readonly file: string;
  readonly src: string;
  readonly loop: CueValue | undefined;
  readonly fadeIn: CueValue;
  readonly fadeOut: CueValue;
}

/**
 * Lets one file of a folder sound, in a voice of its own. Where the cue shows no waveform, a box says for a moment what
 * it plays. Answers whether there is a waveform to say it.
 */
export async function playHit(
  cue: FolderCue,
  element: Element | null,
  { file, ...hit }: Hit,
): Promise<boolean> {
  const { filter, delay, reverb, outputBus, audioObjectLabel, audioObjectType, waveform } = cue.params;
  const isShown = element !== null && !hasNoWaveform(waveform);
  const { amp, pan, speed } = hit;
  if (element && !isShown)
    showHit(element, `${file} | amp:${fmtNum(amp)} pan:${fmtNum(pan)} speed:${fmtNum(speed)}`);
  await handleAudioCue(
    {
      ...hit,
      poly: 0,
      filter,
      delay,
      reverb,
      outputBus,
      audioObjectLabel,
      audioObjectType: audioObjectType ?? kindOf(cue),
      waveform: isShown ? waveform : "none",
    },
    { element },
  );
  return isShown;
}
