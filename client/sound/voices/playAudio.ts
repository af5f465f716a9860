import { runAfter } from "../../core/runAfter.ts";
import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { ensureAudioExtension } from "../buffers/audioExtension.ts";
import { audioBufferCache, fetchAudioBuffer } from "../buffers/audioFiles.ts";
import { isAwake, wakeAudio } from "../graph/audioContext.ts";
import { getBus } from "../graph/buses.ts";
import { type AudioRequest, panIn, playsIn } from "./audioRequest.ts";
import { AudioVoice, type AudioVoiceLive } from "./audioVoice.ts";
import { resolveFade } from "./fades.ts";
import { nextSpeedPatternValue, numberIn, speedIn, stepsOf } from "./steps.ts";
import {
  activeAudioCues,
  announceVoice,
  dismiss,
  enlist,
  type RegisteredVoice,
  voiceKey,
  voicesOf,
} from "./voices.ts";

/** Seconds in which a voice makes room for a newer one. */
const STEAL_FADE = 0.03;

/**
 * Plays a file, in this very call when it is loaded. One that sounds already under its uid takes the new values, or
 * ends with `toggle:true`; `poly:` allows several, which the playhead starts one after the other.
 */
export async function handleAudioCue(request: AudioRequest, { byClick = false } = {}): Promise<void> {
  const src = wordIn(request.src);
  const uid = wordIn(request.uid) || src;
  if (!src) {
    console.warn("[cueAudio] Missing src:", request);
    return;
  }
  const filename = ensureAudioExtension(src);
  const most = voicesIn(request.poly);
  if (most === 1) {
    if (!answersAgain(request, uid)) await play(request, reserve(uid, filename));
  } else if (most > 1 && most < Number.POSITIVE_INFINITY && !byClick) {
    await spread(request, { uid, filename, count: most });
  } else {
    makeRoom(uid, most);
    await play(request, reserve(voiceKey(uid), filename));
  }
}

/** Infinity for 0, and for what is no number. */
function voicesIn(poly: CueValue | undefined): number {
  return poly === undefined ? 1 : numberIn(poly) || Number.POSITIVE_INFINITY;
}

/** What sounds already answers to its cue's next trigger. False when there is nothing, or it has not begun. */
function answersAgain(request: AudioRequest, uid: string): boolean {
  const voice = activeAudioCues.get(uid);
  if (!voice) return false;
  if (request.toggle === true || request.toggle === 1) {
    voice.stop(request.fadeOut);
    return true;
  }
  if (!(voice instanceof AudioVoice)) {
    voice.stop();
    return false;
  }
  voice.update(request);
  console.log(`[audio] Hot-updated: ${uid}`);
  return true;
}

function makeRoom(uid: string, most: number): void {
  const voices = voicesOf(uid);
  const surplus = Math.max(0, voices.length - Math.ceil(most) + 1);
  for (const voice of voices.slice(0, surplus)) voice.stop(STEAL_FADE);
}

/** As many voices as the cue says, evenly over the length of the file. Any stop ends those to come as well. */
async function spread(
  request: AudioRequest,
  { uid, filename, count }: { uid: string; filename: string; count: number },
): Promise<void> {
  const copies = Array.from({ length: Math.ceil(count) }, () =>
    reserve(voiceKey(`${uid}__spread`), filename),
  );
  try {
    const { duration } = audioBufferCache.get(filename) ?? (await fetchAudioBuffer(filename));
    for (const [index, copy] of copies.entries()) {
      if (index === 0) void play(request, copy);
      else runAfter(((index * duration) / count) * 1000, () => void play(request, copy));
    }
  } catch (error) {
    fail(error, ...copies);
  }
}

/** Holds the key of a voice until it can begin. */
function reserve(uid: string, filename: string): RegisteredVoice {
  const place: RegisteredVoice = { uid, filename, _pending: true, stop: () => void dismiss(place) };
  enlist(place);
  return place;
}

/** Turns a reserved place into a voice, unless it has been stopped meanwhile. */
async function play(request: AudioRequest, place: RegisteredVoice): Promise<void> {
  const { uid, filename } = place;
  const isWanted = () => activeAudioCues.get(uid) === place;
  if (!isWanted()) return;
  announceVoice(place, "play");
  try {
    if (!isAwake() && !(await wakeAudio())) {
      console.warn(`[audio] ${filename} is not played: the browser waits for somebody to touch this page`);
      dismiss(place);
      return;
    }
    const buffer = audioBufferCache.get(filename) ?? (await fetchAudioBuffer(filename));
    if (!isWanted()) return;
    const voice = new AudioVoice({
      uid,
      live: readLive(request, filename, buffer),
      plays: playsIn(request.loop),
      effects: request,
      output: getBus(request.outputBus),
    });
    voice.start();
    enlist(voice);
  } catch (error) {
    fail(error, place);
  }
}

function fail(error: unknown, ...places: RegisteredVoice[]): void {
  console.error("[AUDIO] handleAudioCue error:", error);
  for (const place of places) dismiss(place);
}

export function readLive(request: AudioRequest, filename: string, buf: AudioBuffer): AudioVoiceLive {
  const speedKey = wordIn(request.uid) || wordIn(request.src);
  const written = request.speed ?? request.pitch;
  const speedPattern = isNode(written, "pattern") ? written : null;
  const speed = speedPattern ? nextSpeedPatternValue(speedKey, speedPattern) : speedIn(written);
  const playTime = buf.duration / Math.abs(speed);
  const fadeOf = (fade: CueValue | undefined) =>
    Math.min(playTime, Math.max(0, resolveFade(request.fade ?? fade, playTime)));
  const inGen = stepsOf(request.in);
  const segGen = stepsOf(request.seg);
  return {
    ...{ buf, filename, speed, speedPattern, speedKey, inGen, segGen },
    amp: Math.max(0, numberIn(request.amp) ?? 1),
    pan: panIn(request.pan),
    fadeIn: fadeOf(request.fadeIn),
    fadeOut: fadeOf(request.fadeOut),
    in: inGen.first,
    out: numberIn(request.out) ?? 0,
    seg: segGen.first,
  };
}

function wordIn(value: CueValue | undefined): string {
  return typeof value === "string" || typeof value === "number" ? String(value).trim() : "";
}
