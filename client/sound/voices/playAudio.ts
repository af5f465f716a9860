import { isBy } from "../../core/happening.ts";
import { runAfter } from "../../core/runAfter.ts";
import { meetingTimeOf, scoreTimeOf } from "../../engine/meetingTime.ts";
import type { CueValue, PatternValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { roomReaches } from "../../transport/room/roomClock.ts";
import { ensureAudioExtension } from "../buffers/audioExtension.ts";
import { knownOutline, lengthOfSound, openSound, soundAtHand } from "../buffers/audioFiles.ts";
import { prepareSound, type Sound } from "../buffers/sounds.ts";
import { isAudioAwake } from "../graph/audioContext.ts";
import { getBus } from "../graph/buses.ts";
import { wakeFor } from "../wakeFor.ts";
import { type AudioRequest, jumpsAbout, panIn, playsIn } from "./audioRequest.ts";
import { AudioVoice, type AudioVoiceLive, type VoiceOrder } from "./audioVoice.ts";
import { resolveFade } from "./fades.ts";
import { beginningOf } from "./segment.ts";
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
/** Seconds that a sound may come late and still be heard from its beginning. */
const LATEST = 0.5;

/** No page is further from the room, in ms. A sound can be, where the score has rested or its cue waits. */
const APART_MS = 100;

export interface Trigger {
  /** What carries the cue, and shows its sound. */
  readonly element?: Element | null;
  /** Seconds since it has begun for all others: it joins in there. */
  readonly missed?: number | undefined;
}

/**
 * Plays a file, in this very call when it is loaded. One that sounds already under its uid takes the new values, or
 * ends with `toggle:true`; `poly:` allows several, which the playhead starts one after the other.
 */
export async function handleAudioCue(
  request: AudioRequest,
  { element = null, missed = 0 }: Trigger = {},
): Promise<void> {
  const src = wordIn(request.src);
  const uid = wordIn(request.uid) || src;
  const isByHand = isBy("hand");
  const order = { uid, element, request, isByHand, missed, metAt: isByHand ? null : metAt(element, missed) };
  if (!src) {
    console.warn("[cueAudio] Missing src:", request);
    return;
  }
  const filename = ensureAudioExtension(src);
  const most = voicesIn(request.poly);
  if (most === 1) {
    if (!answersAgain(request, uid)) await play(order, reserve(uid, filename));
  } else if (most > 1 && most < Number.POSITIVE_INFINITY && !isByHand) {
    await spread(order, filename, most);
  } else {
    makeRoom(uid, most);
    await play(order, reserve(voiceKey(uid), filename));
  }
}

/** When the playhead of the room has met the sound that begins now, in ms of the page's clock. */
function metAt(element: Element | null, missed: number): number | null {
  if (!element) return null;
  if (missed === 0) return meetingTimeOf(element);
  const told = performance.now() - missed * 1000;
  const reached = roomReaches(scoreTimeOf(element) ?? Number.NaN);
  return reached !== null && Math.abs(reached - told) < APART_MS ? reached : told;
}

/** Infinity for 0, and for what is no number. */
function voicesIn(poly: CueValue | undefined): number {
  return poly === undefined ? 1 : numberIn(poly) || Number.POSITIVE_INFINITY;
}

/** What sounds already answers to its cue's next trigger. False when there is nothing, or it has not begun. */
function answersAgain(request: AudioRequest, uid: string): boolean {
  const voice = activeAudioCues.get(uid);
  if (!voice) return false;
  // A hand has paused it, at the sound check perhaps: it begins anew.
  if (voice.isPaused?.()) {
    voice.stop();
    return false;
  }
  if (request.toggle === true || request.toggle === 1) {
    voice.stop(request.fade ?? request.fadeOut);
    return true;
  }
  if (!(voice instanceof AudioVoice)) {
    voice.stop();
    return false;
  }
  voice.update({
    ...request,
    amp: levelIn(request.amp),
    speed: speedOf(request),
    fadeIn: request.fade ?? request.fadeIn ?? 0,
    fadeOut: request.fade ?? request.fadeOut ?? 0,
  });
  console.log(`[audio] Hot-updated: ${uid}`);
  return true;
}

/** Ends the oldest voices of a uid, so that with one more there are not too many. */
export function makeRoom(uid: string, most: number): void {
  const voices = voicesOf(uid);
  const surplus = Math.max(0, voices.length - Math.ceil(most) + 1);
  for (const voice of voices.slice(0, surplus)) voice.stop(STEAL_FADE);
}

/** Plays a file in as many voices as the cue says, which begin evenly over its length. A stop ends those to come, too. */
async function spread(order: VoiceOrder, filename: string, count: number): Promise<void> {
  const copies = Array.from({ length: Math.ceil(count) }, () =>
    reserve(voiceKey(`${order.uid}__spread`), filename),
  );
  try {
    const duration = knownOutline(filename)?.duration ?? (await lengthOfSound(filename));
    for (const [index, copy] of copies.entries()) {
      const wait = (index * duration) / count - (order.missed ?? 0);
      if (wait <= 0) void play({ ...order, missed: -wait }, copy);
      else runAfter(wait * 1000, () => void play({ ...order, missed: 0 }, copy));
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
async function play(order: VoiceOrder, place: RegisteredVoice): Promise<void> {
  const { uid, filename } = place;
  const { request } = order;
  const askedAt = performance.now();
  const isWanted = () => activeAudioCues.get(uid) === place;
  if (!isWanted()) return;
  announceVoice(place, "play");
  let entry = place;
  try {
    if (!isAudioAwake() && !(await wakeFor(filename))) {
      dismiss(place);
      return;
    }
    const isWhole = jumpsAbout(request);
    const sound = soundAtHand(filename, isWhole) ?? (await openSound(filename, isWhole));
    if (!isWanted()) return;
    const live = readLive(request, filename, sound);
    const preparing = prepareSound(sound, beginningOf(sound.duration, live, order.missed), live.speed < 0);
    if (preparing) {
      await preparing;
      if (!isWanted()) return;
    }
    const voice = new AudioVoice({
      uid,
      order,
      live,
      output: getBus(request.outputBus),
    });
    entry = voice;
    enlist(voice);
    const { isByHand, missed = 0 } = order;
    const waited = (performance.now() - askedAt) / 1000;
    // Everybody else hears it already. Whoever plays it by hand has waited for its beginning.
    voice.start(isByHand || (!missed && waited < LATEST) ? 0 : missed + waited);
  } catch (error) {
    fail(error, entry);
  }
}

function fail(error: unknown, ...places: RegisteredVoice[]): void {
  console.error("[AUDIO] handleAudioCue error:", error);
  for (const place of places) dismiss(place);
}

export function readLive(request: AudioRequest, filename: string, buf: Sound): AudioVoiceLive {
  const speed = speedOf(request);
  const playTime = buf.duration / Math.abs(speed);
  const fadeOf = (fade: CueValue | undefined) =>
    Math.min(playTime, Math.max(0, resolveFade(request.fade ?? fade, playTime)));
  const inGen = stepsOf(request.in);
  const segGen = stepsOf(request.seg);
  return {
    buf,
    filename,
    speed,
    inGen,
    segGen,
    speedPattern: speedPatternIn(request),
    speedKey: speedKeyOf(request),
    amp: levelIn(request.amp),
    pan: panIn(request.pan),
    loop: playsIn(request.loop),
    fadeIn: fadeOf(request.fadeIn),
    fadeOut: fadeOf(request.fadeOut),
    in: inGen.first,
    out: numberIn(request.out) ?? 0,
    seg: segGen.first,
  };
}

function levelIn(amp: CueValue | undefined): number {
  return Math.max(0, numberIn(amp) ?? 1);
}

/** The next one, when the cue has a pattern of speeds. */
function speedOf(request: AudioRequest): number {
  const pattern = speedPatternIn(request);
  return pattern
    ? nextSpeedPatternValue(speedKeyOf(request), pattern)
    : speedIn(request.speed ?? request.pitch);
}

function speedPatternIn({ speed, pitch }: AudioRequest): PatternValue | null {
  const written = speed ?? pitch;
  return isNode(written, "pattern") ? written : null;
}

function speedKeyOf({ uid, src }: AudioRequest): string {
  return wordIn(uid) || wordIn(src);
}

function wordIn(value: CueValue | undefined): string {
  return typeof value === "string" || typeof value === "number" ? String(value).trim() : "";
}
