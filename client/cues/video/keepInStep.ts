import { toRate } from "./steps.ts";
import type { VideoParams } from "./videoParams.ts";

/** Seconds that two screens side by side may differ by. */
const NOTICED = 0.05;
/** The share by which a film plays faster or slower until it is in step. */
const HASTE = { muted: 0.15, heard: 0.04 };

/** Keeps a film in step with the others while it plays: devices take unequal times to load one, and may stall. */
export function keepInStep(
  video: HTMLVideoElement,
  begun: { readonly params: VideoParams; readonly since: number },
  signal: AbortSignal,
): void {
  let haste = 0;
  const look = () => {
    const { start, speed, followed, isInGrains, hasControls } = begun.params;
    if (video.paused || video.seeking || isInGrains || hasControls || followed.speed !== null) return;
    const rate = toRate(speed.first);
    const due = start.first + ((performance.now() - begun.since) / 1000) * rate;
    const round = video.duration - start.first;
    const behind = due - video.currentTime;
    const late = Number.isFinite(round) ? behind - Math.round(behind / round) * round : behind;
    if (haste === 0 ? Math.abs(late) <= NOTICED : late * haste > 0) return;
    haste = Math.abs(late) > NOTICED ? Math.sign(late) * (video.muted ? HASTE.muted : HASTE.heard) : 0;
    video.playbackRate = toRate(rate * (1 + haste));
  };
  video.addEventListener("timeupdate", look, { signal });
}
