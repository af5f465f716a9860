import { cueUid } from "../../engine/cueUid.ts";
import type { CueAudioPool } from "../../parser/ast.ts";
import { renderWaveform, type Waveform } from "../displays/waveform.ts";
import { buildAudioInfoHeader, getPlaybackClientsFromEl } from "../labels/waveformTexts.ts";

/** The waveform of a pool, with what is to be said of one of its files. */
export function showPool(
  cue: CueAudioPool,
  element: Element,
  filename: string,
  details: string,
): Waveform | null {
  const { waveform: target, audioObjectType = "audioPool", audioObjectLabel } = cue.params;
  const playbackClients = getPlaybackClientsFromEl(element);
  const header = buildAudioInfoHeader({ audioObjectType, audioObjectLabel, filename, playbackClients });
  return renderWaveform({ uid: cueUid(cue, element), element, target, label: { header, details } });
}
