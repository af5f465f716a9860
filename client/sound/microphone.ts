import { set } from "../control/paramBus.ts";
import { publish } from "../control/publish.ts";
import { reasonOf } from "../core/askServer.ts";
import { watchFrame } from "../core/frame.ts";
import { announce } from "../core/windowEvents.ts";
import { showNotice } from "../ui/noticeBar.ts";

/** What this device hears, as a source of signals: `follow(adc.amp)` is its loudness, 0 to 1. */
interface Listening {
  readonly stop: () => void;
}

/** Nothing may even out what is to be measured or recorded. */
export const AS_HEARD = { echoCancellation: false, noiseSuppression: false, autoGainControl: false };
/** Samples that one look takes together. */
const WINDOW = 1024;
/** Seconds in which a level sinks to a third. A voice that trembles is one sound, and passes a threshold once. */
const RELEASE = 0.25;

let listening: Promise<Listening> | null = null;
let isRunning = false;
/** Aborted once nobody waits for a device any more. */
let patience = new AbortController();

export const isAudioAnalysisRunning = (): boolean => isRunning;

/**
 * Resolves once the microphone is heard; fails with the reason why it is not. Without one, the next that is plugged in
 * is heard.
 */
export async function startAudioAnalysis(): Promise<void> {
  patience.abort();
  listening ??= listen();
  const attempt = listening;
  try {
    await attempt;
  } catch (error) {
    if (listening === attempt) {
      listening = null;
      if (isMissing(error)) awaitDevice();
    }
    throw error;
  }
  if (listening === attempt) tell(true);
}

export async function stopAudioAnalysis(): Promise<void> {
  patience.abort();
  const ended = listening;
  listening = null;
  tell(false);
  (await ended?.catch(() => null))?.stop();
}

export function toggleAudioAnalysis(): Promise<void> {
  return listening ? stopAudioAnalysis() : startAudioAnalysis();
}

/** What a performer can do about it. */
export function explainSilence(error: unknown): string {
  if (isMissing(error)) return "This device has no microphone. The next one that is plugged in is heard.";
  if (error instanceof DOMException && error.name === "NotAllowedError")
    return "This page may not use the microphone. Allow it beside the address, and load the page again.";
  return `The microphone is not heard: ${reasonOf(error)}`;
}

const isMissing = (error: unknown) => error instanceof DOMException && error.name === "NotFoundError";

function awaitDevice(): void {
  patience = new AbortController();
  const { signal } = patience;
  navigator.mediaDevices.addEventListener("devicechange", () => void listenAnew(), { once: true, signal });
}

async function listenAnew(): Promise<void> {
  await startAudioAnalysis().catch((error) => console.warn("[microphone] Not heard yet:", error));
}

/** The plug was pulled, or the permission taken back. Another device may be there. */
async function replaceDevice(): Promise<void> {
  await stopAudioAnalysis();
  await startAudioAnalysis().catch((error) => showNotice(explainSilence(error)));
}

async function listen(): Promise<Listening> {
  if (!isSecureContext)
    throw new Error("browsers allow none on a page that came over plain http from another computer.");
  const stream = await navigator.mediaDevices.getUserMedia({ audio: AS_HEARD });
  // A muted page hears all the same. And whoever may listen needs no touch to begin.
  const audio = new AudioContext();
  const source = new MediaStreamAudioSourceNode(audio, { mediaStream: stream });
  const analyser = new AnalyserNode(audio, { fftSize: WINDOW });
  source.connect(analyser);
  const samples = new Float32Array(WINDOW);
  let amp = 0;
  const stopLooking = watchFrame("signals", ({ dt }) => {
    analyser.getFloatTimeDomainData(samples);
    amp = Math.max(loudnessOf(samples), amp * Math.exp(-dt / RELEASE));
    publish("adc", "adc", { amp });
  });
  for (const track of stream.getTracks()) track.addEventListener("ended", () => void replaceDevice());
  return {
    stop() {
      stopLooking();
      for (const track of stream.getTracks()) track.stop();
      void audio.close();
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
