import { activeSynthVoices } from "../../cues/synth/synthVoices.ts";
import { isVoiceOf } from "../../engine/sounds.ts";
import { rampTo } from "../../sound/graph/voiceEffects.ts";
import { AudioVoice } from "../../sound/voices/audioVoice.ts";
import { voicesOf } from "../../sound/voices/voices.ts";

/** Seconds, so short that the hand hears what it does, and long enough not to click. */
const RAMP = 0.015;

/** Makes all that sounds under a uid louder or softer. The hits of an impulse that are still to come keep their own. */
export function setGainOf(uid: string, gain: number): void {
  if (!uid) return;
  for (const voice of voicesOf(uid)) {
    if (!(voice instanceof AudioVoice)) continue;
    rampTo(voice.gainNode.gain, gain, voice.gainNode.context.currentTime, RAMP);
    // Its next pass through the file keeps it.
    voice._live.amp = gain;
  }
  for (const voice of activeSynthVoices.values()) {
    if (isVoiceOf(voice.uid, uid)) voice.update({ ...voice.params, amp: gain }, null);
  }
}
