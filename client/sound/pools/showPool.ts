import { cueUid } from "../../engine/cueUid.ts";
import type { LabelText } from "../displays/label.ts";
import { renderWaveform, type Waveform } from "../displays/waveform.ts";
import { buildAudioInfoHeader, getPlaybackClientsFromEl } from "../labels/waveformTexts.ts";
import type { FolderCue } from "./poolFolder.ts";

/** The waveform of a pool, with what is to be said of one of its files. */
export function showPool(
  cue: FolderCue,
  element: Element,
  filename: string,
  details: LabelText,
): Waveform | null {
  const { waveform: target, audioObjectLabel } = cue.params;
  const audioObjectType = cue.params["audioObjectType"] ?? kindOf(cue);
  const playbackClients = getPlaybackClientsFromEl(element);
  const header = buildAudioInfoHeader({ audioObjectType, audioObjectLabel, filename, playbackClients });
  return renderWaveform({ uid: cueUid(cue, element), element, target, label: { header, details } });
}

/** The kind of a sound folder's cue, by the name that audio objects give it. */
export function kindOf({ type }: FolderCue): string {
  return type === "cueAudioPool" ? "audioPool" : "audioImpulse";
}
