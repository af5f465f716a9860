import { watchLayout } from "../../core/frame.ts";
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
import { VoiceCursor } from "./voiceCursor.ts";
import { getWaveform, renderWaveform, resolveTarget, type Waveform } from "./waveform.ts";

/** Every voice runs over a waveform: that of its cue, the one that its `waveform:` names, or a new one on a live place. */
const cursors = new Map<AudioVoice, VoiceCursor>();
let stopLooking: (() => void) | null = null;

onVoiceBegun((voice) => {
  const { order, uid } = voice;
  const host = hostOf(order);
  const waveform = host ?? ownWaveform(order);
  if (!waveform) return;
  waveform.setLabel(voiceLabel(voice));
  cursors.set(voice, new VoiceCursor(voice, waveform, !host && uid === order.uid));
  stopLooking ??= watchLayout(look);
});

onVoiceChanged((voice) => {
  const cursor = cursors.get(voice);
  cursor?.setHeld(voice.isPaused());
  cursor?.waveform.setLabel(voiceLabel(voice));
});

onVoiceOver((voice) => {
  const cursor = cursors.get(voice);
  cursor?.remove();
  cursors.delete(voice);
  if (cursors.size === 0) {
    stopLooking?.();
    stopLooking = null;
  }
  const { uid } = voice.order;
  if (voicesOf(uid).length === 0) removeLiveAudioRect(uid);
});

onLiveRectResized(redrawOn);
onLiveRectRemoved(endCueScope);

function look(): (() => void) | undefined {
  const writes = Array.from(cursors.values(), (cursor) => cursor.look()).filter(
    (write) => write !== undefined,
  );
  if (writes.length === 0) return undefined;
  return () => {
    for (const write of writes) write();
  };
}

/** The waveform of another cue on which the voice is a guest. */
function hostOf({ request: { waveform = "self" } }: VoiceOrder): Waveform | null {
  return waveform === "self" || hasNoWaveform(waveform) ? null : getWaveform(String(waveform));
}

function ownWaveform({ uid, element, request: { waveform: target = "self" } }: VoiceOrder): Waveform | null {
  if (hasNoWaveform(target)) return null;
  if (element) return renderWaveform({ uid, element, target });
  const drawing = scoreDrawing();
  const place =
    target === "self" ? drawing && createLiveAudioRect(drawing, uid) : resolveTarget(target, drawing);
  return place && renderWaveform({ uid, element: place });
}
