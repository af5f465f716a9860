import { endCueScope } from "../../state/cueScope.ts";
import { scoreDrawing } from "../../state/geometry.ts";
import { hasNoWaveform } from "../labels/voiceBoxes.ts";
import {
  createLiveAudioRect,
  onLiveRectRemoved,
  onLiveRectResized,
  removeLiveAudioRect,
} from "../liveRects/liveRects.ts";
import {
  type AudioVoice,
  onVoiceBegun,
  onVoiceChanged,
  onVoiceOver,
  type VoiceOrder,
} from "../voices/audioVoice.ts";
import { voicesOf } from "../voices/voices.ts";
import { redrawOn } from "./plate.ts";
import { voiceLabel } from "./soundLabel.ts";
import { displayTarget } from "./target.ts";
import { VoiceCursor } from "./voiceCursor.ts";
import { getWaveform, renderWaveform, type Waveform } from "./waveform.ts";

/** Every voice runs over a waveform: that of its cue, the one that its `waveform:` names, or a new one on a live place. */
const cursors = new Map<AudioVoice, VoiceCursor>();

onVoiceBegun((voice) => {
  const waveform = hostOf(voice.order) ?? ownWaveform(voice.order);
  if (waveform) show(voice, waveform);
});

function show(voice: AudioVoice, waveform: Waveform): void {
  label(voice, waveform);
  const isAlone = voice.uid === voice.order.uid && !hostOf(voice.order);
  const cursor = new VoiceCursor(voice, waveform, isAlone);
  cursor.setHeld(voice.isPaused());
  cursors.set(voice, cursor);
  // A cue that is read anew has a new waveform in the same moment, and its guests play on.
  cursor.scope.add(() =>
    queueMicrotask(() => {
      if (cursors.get(voice) !== cursor) return;
      cursors.delete(voice);
      const next = hostOf(voice.order) ?? getWaveform(voice.order.uid);
      if (next) show(voice, next);
    }),
  );
}

/** A guest leaves the headline to its host. */
function label(voice: AudioVoice, waveform: Waveform): void {
  const { header, details } = voiceLabel(voice);
  waveform.setLabel(hostOf(voice.order) ? { details } : { header, details });
}

function hide(voice: AudioVoice): void {
  const cursor = cursors.get(voice);
  cursors.delete(voice);
  cursor?.scope.dispose();
}

onVoiceChanged((voice) => {
  const cursor = cursors.get(voice);
  if (!cursor) return;
  cursor.setHeld(voice.isPaused());
  label(voice, cursor.waveform);
});

onVoiceOver((voice) => {
  hide(voice);
  const { uid } = voice.order;
  if (voicesOf(uid).length === 0) removeLiveAudioRect(uid);
});

onLiveRectResized(redrawOn);
onLiveRectRemoved(endCueScope);

/** The waveform of another cue on which the voice is a guest. */
function hostOf({ request: { waveform = "self" } }: VoiceOrder): Waveform | null {
  return waveform === "self" || hasNoWaveform(waveform) ? null : getWaveform(String(waveform));
}

function ownWaveform({ uid, element, request: { waveform: target = "self" } }: VoiceOrder): Waveform | null {
  if (hasNoWaveform(target)) return null;
  if (element) return renderWaveform({ uid, element, target });
  const drawing = scoreDrawing();
  const place =
    target === "self" ? drawing && createLiveAudioRect(drawing, uid) : displayTarget(target, drawing);
  return place && renderWaveform({ uid, element: place });
}
