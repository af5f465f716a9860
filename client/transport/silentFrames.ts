import { ownTransport as transport } from "../state/transport.ts";

/** While it is on, the playhead fires nothing. */
export function suppressCues(isOn: boolean): void {
  transport.suppressCueTriggers = isOn;
}

/** Has coming frames pass without a look at the cues. */
export function skipFrames(count: number): void {
  transport._skipTriggerFrame = count;
}

/** Asked once in each frame. */
export function isFrameSkipped(): boolean {
  if (transport._skipTriggerFrame <= 0) return false;
  transport._skipTriggerFrame -= 1;
  return true;
}
