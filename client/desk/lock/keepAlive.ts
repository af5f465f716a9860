import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";

/** Bluetooth speakers part from a device that is silent for long. So it plays a tone that is too high to be heard. */
const FREQUENCY_HZ = 19_000;
const SECONDS = 0.05;
const GAIN = { from: 0.01, to: 0.001 };
const INTERVAL_MS = 180_000;

let timer: ReturnType<typeof setInterval> | undefined;

export function startKeepAlive(): void {
  if (timer !== undefined) return;
  if (sharedAudioCtx.state !== "running") {
    console.log("[ScreenLock] Cannot start keep-alive: audio not ready");
    return;
  }
  playKeepAliveTone();
  timer = setInterval(playKeepAliveTone, INTERVAL_MS);
}

export function stopKeepAlive(): void {
  clearInterval(timer);
  timer = undefined;
}

function playKeepAliveTone(): void {
  if (sharedAudioCtx.state !== "running") return;
  const now = sharedAudioCtx.currentTime;
  const tone = new OscillatorNode(sharedAudioCtx, { frequency: FREQUENCY_HZ });
  const loudness = new GainNode(sharedAudioCtx, { gain: GAIN.from });
  loudness.gain.setValueAtTime(GAIN.from, now);
  loudness.gain.exponentialRampToValueAtTime(GAIN.to, now + SECONDS);
  tone.connect(loudness).connect(sharedAudioCtx.destination);
  tone.start(now);
  tone.stop(now + SECONDS);
}
