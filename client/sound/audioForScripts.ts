import { send } from "../core/room.ts";
import { sharedAudioCtx } from "./graph/audioContext.ts";

/** What project scripts import to make sounds of their own, beside what the page has under its global names. */
export { audioBufferCache, fetchAudioBuffer } from "./buffers/audioFiles.ts";
export { getBus, registerBus } from "./graph/buses.ts";
export { handleAudioCue } from "./voices/playAudio.ts";
export { activeAudioCues } from "./voices/voices.ts";
export { sharedAudioCtx };

/** A sine tone to try things out with. */
export function generateToneBuffer(
  { sampleRate }: BaseAudioContext = sharedAudioCtx,
  freq = 440,
  dur = 0.3,
  amp = 0.3,
): AudioBuffer {
  const buffer = new AudioBuffer({ length: Math.max(1, Math.floor(sampleRate * dur)), sampleRate });
  const samples = buffer.getChannelData(0);
  for (let index = 0; index < samples.length; index++)
    samples[index] = Math.sin((2 * Math.PI * freq * index) / sampleRate) * amp;
  return buffer;
}

/** Has outside software play a file. */
export function sendAudioOscTrigger({ filename, volume = 1, loop = 1 }: OscTrigger): void {
  const isSent = send("osc_audio_trigger", { filename, volume, loop, timestamp: Date.now() });
  if (isSent) console.log("[OSC] Sending audio cue:", filename);
  else console.warn("[AUDIO] OSC send skipped (socket not open)");
}

interface OscTrigger {
  readonly filename: string;
  readonly volume?: number;
  /** How often it is played; 0 for ever. */
  readonly loop?: number;
}
