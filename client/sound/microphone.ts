import { set } from "../control/paramBus.ts";
import { publish } from "../control/publish.ts";
import { watchFrame } from "../core/frame.ts";
import { announce } from "../core/windowEvents.ts";
import { sharedAudioCtx } from "./graph/audioContext.ts";

/** What this device hears, as a source of signals: `follow(adc.amp)` is its loudness, 0 to 1. */
interface Listening {
  readonly stop: () => void;
}

/** Nothing may even out what is to be measured or recorded. */
export const AS_HEARD = { echoCancellation: false, noiseSuppression: false, autoGainControl: false };
/** Samples that one look takes together. */
const WINDOW = 1024;

let listening: Promise<Listening> | null = null;
let isRunning = false;

export const isAudioAnalysisRunning = (): boolean => isRunning;

/** Resolves once the microphone is heard; fails with the reason why it is not. */
export async function startAudioAnalysis(): Promise<void> {
  listening ??= listen();
  const attempt = listening;
  try {
    await attempt;
  } catch (error) {
    if (listening === attempt) listening = null;
    throw error;
  }
  if (listening === attempt) tell(true);
}

export async function stopAudioAnalysis(): Promise<void> {
  const ended = listening;
  listening = null;
  tell(false);
  (await ended?.catch(() => null))?.stop();
}

export function toggleAudioAnalysis(): Promise<void> {
  return listening ? stopAudioAnalysis() : startAudioAnalysis();
}

async function listen(): Promise<Listening> {
  // Browsers know no microphone on a page that came by plain HTTP from another machine.
  if (!isSecureContext) throw new Error("Requires HTTPS (microphone not allowed over HTTP)");
  const stream = await navigator.mediaDevices.getUserMedia({ audio: AS_HEARD });
  const source = new MediaStreamAudioSourceNode(sharedAudioCtx, { mediaStream: stream });
  const analyser = new AnalyserNode(sharedAudioCtx, { fftSize: WINDOW });
  source.connect(analyser);
  const samples = new Float32Array(WINDOW);
  const stopLooking = watchFrame("signals", () => {
    analyser.getFloatTimeDomainData(samples);
    publish("adc", "adc", { amp: loudnessOf(samples) });
  });
  return {
    stop() {
      stopLooking();
      source.disconnect();
      for (const track of stream.getTracks()) track.stop();
      set("adc.amp", 0);
    },
  };
}

/** Of a sine at full level it is 1. */
export function loudnessOf(samples: Float32Array): number {
  const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length;
  return Math.min(1, Math.sqrt(2 * power));
}

function tell(running: boolean): void {
  if (running === isRunning) return;
  isRunning = running;
  announce("velmora:audioAnalysis");
}
