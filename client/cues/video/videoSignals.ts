import { bindParam } from "../../control/paramBinding.ts";
import { forgetSource, publishSignal } from "../../control/publishSignal.ts";
import type { Scope } from "../../core/scope.ts";
import { toRate } from "./steps.ts";
import type { VideoParams } from "./videoParams.ts";

/** Lets others follow where the video is, and the video its own signals, until the scope ends. */
export function joinSignals(
  video: HTMLVideoElement,
  uid: string,
  { uid: written, followed: { opacity, speed } }: VideoParams,
  scope: Scope,
): void {
  if (opacity !== null) {
    video.style.transition = "none";
    const show = (value: number) => {
      video.style.opacity = String(value);
    };
    scope.add(bindParam(opacity, show, { min: 0, max: 1, owner: `video:${uid}:opacity` }).unbind);
  }
  if (speed !== null) {
    const hurry = (value: number) => {
      video.playbackRate = toRate(value);
    };
    scope.add(bindParam(speed, hurry, { min: 0.25, max: 4, owner: `video:${uid}:speed` }).unbind);
  }

  // The next showing has a name of its own.
  if (written === null) scope.add(() => forgetSource("video", uid));
  const report = () => {
    const { currentTime: time, duration } = video;
    publishSignal("video", uid, { time, t: duration > 0 && duration < Infinity ? time / duration : 0 });
  };
  const reportFrame = () => {
    // By now, the element may show another film.
    if (scope.signal.aborted) return;
    report();
    video.requestVideoFrameCallback(reportFrame);
  };
  video.addEventListener("timeupdate", report, { signal: scope.signal });
  // Not every browser has it.
  if ("requestVideoFrameCallback" in video) video.requestVideoFrameCallback(reportFrame);
}
