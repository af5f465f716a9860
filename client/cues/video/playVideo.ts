import { callOff, runAfter, runWithin, type Timer } from "../../core/runAfter.ts";
import type { Scope } from "../../core/scope.ts";
import { GESTURES } from "../../sound/graph/audioContext.ts";
import { askForTouch, endAsking } from "../../sound/wakeFor.ts";
import { letSound, showSound } from "./filmSound.ts";
import { afterDevicePause } from "./pausedByDevice.ts";
import { toRate } from "./steps.ts";
import type { VideoParams } from "./videoParams.ts";

/** Seconds in which each device finds a place in a film. */
const SEEKING = 0.5;
/** Seconds by which a film may begin late, and make up for it as it plays. */
const MADE_UP = 1;

/**
 * Plays a file once, several times, without end, or as grains: short pieces between which one element jumps. The caller ends
 * the scope when the last has been played. `since` is when the others began it, in ms of the page's clock.
 */
export function playVideo(video: HTMLVideoElement, params: VideoParams, scope: Scope, since: number): void {
  const { signal } = scope;
  const { isInGrains, times } = params;
  let start = params.start.first;
  let grain = params.grain.first;
  let speed = params.speed.first;
  let played = 0;
  let grainEnd: Timer | undefined;
  scope.add(() => callOff(grainEnd));

  const timeGrain = () => {
    callOff(grainEnd);
    if (isInGrains && grain > 0) grainEnd = runAfter((grain / video.playbackRate) * 1000, playNext);
  };
  const playNext = () => {
    callOff(grainEnd);
    played += 1;
    if (played >= times) {
      scope.dispose();
      return;
    }
    if (isInGrains) {
      start = params.start.next(start);
      grain = params.grain.next(grain);
      if (params.speed.isVaried) {
        speed = params.speed.next(speed);
        video.playbackRate = toRate(speed);
      }
    }
    video.currentTime = start;
    void startPlaying(video, signal);
    timeGrain();
  };
  const begin = () => {
    video.style.visibility = "";
    letSound(video, params.hasSound);
    void startPlaying(video, signal);
    timeGrain();
    showSoftly(video, params);
  };

  video.playbackRate = toRate(speed);
  video.loop = times === Infinity && !isInGrains;
  video.style.visibility = "hidden";
  const seek = (place: number, found: () => void) => {
    video.pause();
    video.addEventListener("seeked", found, { once: true, signal });
    video.currentTime = place;
  };
  /** Goes on where the others are, who were at `from` in the file so many seconds ago. */
  const join = (from: number, seconds: number, goOn: () => void) => {
    const gone = from - start + (seconds + SEEKING) * video.playbackRate;
    const round = video.duration - start;
    played += Math.max(0, Math.floor(gone / round));
    if (played >= times) {
      scope.dispose();
      return;
    }
    const due = performance.now() + SEEKING * 1000;
    seek(start + (gone % round), () => {
      runWithin(scope, Math.max(0, due - performance.now()), goOn);
    });
  };
  const toStart = () => {
    const missed = (performance.now() - since) / 1000;
    if (missed > MADE_UP && !isInGrains) join(start, missed, begin);
    else if (start > 0) seek(start, begin);
    else begin();
  };
  afterDevicePause(video, scope, (missed) => {
    const goOn = () => void startPlaying(video, signal);
    if (isInGrains) goOn();
    else join(video.currentTime, missed, goOn);
  });
  video.addEventListener("loadedmetadata", toStart, { once: true, signal });
  // A grain's timer may have led elsewhere just before.
  video.addEventListener("ended", () => video.ended && playNext(), { signal });
}

/** Plays on from this cue's start; all else goes on as the first cue had it. */
export function playAgain(video: HTMLVideoElement, params: VideoParams, signal: AbortSignal): void {
  endFades(video);
  video.currentTime = params.start.first;
  letSound(video, params.hasSound);
  if (params.followed.speed === null) video.playbackRate = toRate(params.speed.first);
  if (params.followed.opacity === null) video.style.opacity = String(params.opacity);
  void startPlaying(video, signal);
}

/** What plays as it should only after a touch. */
const awaiting = new WeakSet<HTMLVideoElement>();

/**
 * Browsers refuse sound on a page that nobody has touched: until then the picture plays alone. A device that saves power
 * refuses the picture as well, which then misses what the others see.
 */
async function startPlaying(video: HTMLVideoElement, signal: AbortSignal): Promise<void> {
  try {
    await video.play();
  } catch (error) {
    const isRefused = error instanceof DOMException && error.name === "NotAllowedError";
    if (!isRefused || signal.aborted) return;
    if (!awaiting.has(video)) playByTouch(video, signal);
    video.muted = true;
    // Refused even so, it misses what the others see, as one that the device has paused.
    await video.play().catch(() => video.dispatchEvent(new Event("pause")));
  }
}

function playByTouch(video: HTMLVideoElement, over: AbortSignal): void {
  const begun = new AbortController();
  const end = () => {
    begun.abort();
    awaiting.delete(video);
    endAsking(video);
  };
  let touches = 0;
  const tryAgain = async () => {
    const touch = ++touches;
    showSound(video);
    try {
      await video.play();
      end();
    } catch {
      // Of the events that a touch consists of, only some count.
      if (touch !== touches || begun.signal.aborted) return;
      video.muted = true;
      await video.play().catch(() => {});
    }
  };
  awaiting.add(video);
  askForTouch(video);
  over.addEventListener("abort", end);
  for (const gesture of GESTURES)
    addEventListener(gesture, tryAgain, { capture: true, signal: begun.signal });
}

/** Up to whatever its opacity is by then. */
function showSoftly(video: HTMLVideoElement, { fadeIn }: VideoParams): void {
  if (fadeIn > 0) video.animate([{ offset: 0, opacity: 0 }], { duration: fadeIn * 1000, easing: "ease-out" });
}

/** It ends unseen; `seconds` from now the fade begins. */
export function fadeAfter(seconds: number, video: HTMLVideoElement, fadeOut: number, scope: Scope): void {
  const fade = () => {
    video.animate([{ offset: 1, opacity: 0 }], {
      duration: fadeOut * 1000,
      easing: "ease-in",
      fill: "forwards",
    });
  };
  runWithin(scope, Math.max(0, seconds) * 1000, fade);
}

function endFades(video: HTMLVideoElement): void {
  for (const fade of video.getAnimations()) fade.cancel();
}
