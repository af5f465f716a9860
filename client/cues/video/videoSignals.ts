import { bindParam, isOscRef, isSignalRef, publish } from "../../control/paramBinding.ts";
import type { Scope } from "../../core/scope.ts";
import type { CueParams } from "../../parser/ast.ts";
import { toRate } from "./steps.ts";

/** Lets others follow where the video is, and the video its own signals, until the scope ends. */
export function joinSignals(
  video: HTMLVideoElement,
  uid: string,
  { opacity, speed }: CueParams,
  scope: Scope,
): void {
  const follow = (
    name: string,
    value: unknown,
    range: readonly [number, number],
    set: (to: number) => void,
  ) => {
    if (!isSignalRef(value) && !isOscRef(value)) return;
    const [min, max] = range;
    scope.add(bindParam(value, set, { min, max, owner: `video:${uid}:${name}` }).unbind);
  };
  if (isSignalRef(opacity) || isOscRef(opacity)) video.style.transition = "none";
  follow("opacity", opacity, [0, 1], (value) => {
    video.style.opacity = String(value);
  });
  follow("speed", speed, [0.25, 4], (value) => {
    video.playbackRate = toRate(value);
  });

  const report = () => {
    const { currentTime: time, duration } = video;
    publish("video", uid, { time, t: duration > 0 && duration < Infinity ? time / duration : 0 });
  };
  const reportFrame = () => {
    report();
    if (!scope.signal.aborted) video.requestVideoFrameCallback(reportFrame);
  };
  video.addEventListener("timeupdate", report, { signal: scope.signal });
  // Not every browser has it.
  if ("requestVideoFrameCallback" in video) video.requestVideoFrameCallback(reportFrame);
}
