import { within01 } from "../../common/within01.ts";
import { set } from "../control/paramBus.ts";
import { publishSignal, restoreSignal } from "../control/publishSignal.ts";
import { reasonOf } from "../core/askServer.ts";
import { watchFrame } from "../core/frame.ts";
import { onMessage, send } from "../core/room.ts";
import { announce } from "../core/windowEvents.ts";
import { showNotice } from "../ui/noticeBar.ts";
import { resumeByItself } from "./graph/returns.ts";

/**
 * How loud the room is, as a source of signals: `follow(adc.amp)` is 0 to 1. One device hears for all that have the
 * score open, so that the same happens on every screen, also where the browser allows no microphone.
 */
interface Listening {
  readonly loudness: () => number;
  readonly stop: () => void;
}

/** Nothing may even out what is to be measured or recorded. */
export const AS_HEARD = { echoCancellation: false, noiseSuppression: false, autoGainControl: false };
/** Samples that one look takes together. */
const WINDOW = 1024;
/** Seconds in which a level sinks to a third. A voice that trembles is one sound, and passes a threshold once. */
const RELEASE = 0.25;

/** Time between two levels that are told, in ms. One that rises by so much is told at once. */
const TELL_MS = 40;
const RISE = 0.1;
/** What another device has told of its microphone counts for so long, in ms. */
const FRESH_MS = 500;

let listening: Promise<Listening> | null = null;
/** This device's own microphone, while it hears. */
let ear: Listening | null = null;
const others = { amp: 0, at: Number.NEGATIVE_INFINITY };
const told = { amp: 0, at: 0 };
/** The loudest that has not been told yet: whoever passes a threshold here does so everywhere. */
let peak = 0;
/** Null while nobody listens. */
let level: number | null = null;
let isRunning = false;
/** Aborted once nobody waits for a device any more. */
let patience = new AbortController();

export const isOtherDeviceListening = (now = performance.now()): boolean => now - others.at < FRESH_MS;

export const isAudioAnalysisRunning = (): boolean => isRunning;

/** Resolves once the microphone is heard; fails with the reason why not. Without one, the next one plugged in is heard. */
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
  if (!isSecureContext)
    return "The browser allows this device no microphone. The computer that runs the server can listen for all.";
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

/** Looks for another device: the plug was pulled, or the permission taken back. */
async function replaceDevice(): Promise<void> {
  await stopAudioAnalysis();
  await startAudioAnalysis().catch((error) => showNotice(explainSilence(error)));
}

async function listen(): Promise<Listening> {
  // Browsers know no microphone on a page that came by plain HTTP from another machine.
  if (!isSecureContext) throw new Error("Requires HTTPS (microphone not allowed over HTTP)");
  const stream = await navigator.mediaDevices.getUserMedia({ audio: AS_HEARD });
  // A muted page hears all the same. And whoever may listen needs no touch to begin.
  const audio = new AudioContext();
  resumeByItself(audio);
  const source = new MediaStreamAudioSourceNode(audio, { mediaStream: stream });
  const analyser = new AnalyserNode(audio, { fftSize: WINDOW });
  source.connect(analyser);
  const samples = new Float32Array(WINDOW);
  for (const track of stream.getTracks()) track.addEventListener("ended", () => void replaceDevice());
  const own: Listening = {
    loudness() {
      // During a call, the last samples would stay for as long as it takes.
      if (audio.state !== "running") return 0;
      analyser.getFloatTimeDomainData(samples);
      return loudnessOf(samples);
    },
    stop() {
      for (const track of stream.getTracks()) track.stop();
      void audio.close();
      if (ear !== own) return;
      ear = null;
      fallSilent();
    },
  };
  ear = own;
  return own;
}

function fallSilent(): void {
  level = null;
  set("adc.amp", 0);
}

watchFrame("signals", ({ now, dt }) => {
  const isOthers = isOtherDeviceListening(now);
  if (!isOthers && !ear) {
    if (level !== null) fallSilent();
    return;
  }
  const heard = isOthers ? others.amp : ear!.loudness();
  const amp = Math.max(heard, (level ?? 0) * Math.exp(-dt / RELEASE));
  // How loud it was before anybody listened is no event.
  (level === null ? restoreSignal : publishSignal)("adc", "adc", { amp });
  level = amp;
  if (!isOthers) tellOthers(amp, now);
});

function tellOthers(amp: number, now: number): void {
  peak = Math.max(peak, amp);
  if (now - told.at < TELL_MS && peak < told.amp + RISE) return;
  send("room_level", { amp: peak });
  Object.assign(told, { amp: peak, at: now });
  peak = 0;
}

onMessage("room_level", ({ amp }) => {
  Object.assign(others, { amp: within01(amp), at: performance.now() });
});

/** Of a sine at full level it is 1. */
function loudnessOf(samples: Float32Array): number {
  const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length;
  return Math.min(1, Math.sqrt(2 * power));
}

function tell(running: boolean): void {
  if (running === isRunning) return;
  isRunning = running;
  announce("velmora:audioAnalysis");
}
