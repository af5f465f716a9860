import { within01 } from "../../common/within01.ts";
import { onProject } from "../state/projectLife.ts";

/** First positions of faders by uid, as cues that follow them say: a fader stands there from the start. */
const defaults = new Map<string, number>();
const faders = new Map<string, (t: number) => void>();
onProject("opening", () => {
  defaults.clear();
  faders.clear();
});

/** A fader learns its first position, 0 to 1, as soon as a cue has named one. */
export function registerFaderUpdateCallback(uid: string, callback: (t: number) => void): void {
  faders.set(uid, callback);
  const t = defaults.get(uid);
  if (t !== undefined) callback(t);
}

/** `value` lies between `min` and `max`, the values at the two ends of the fader. */
export function registerFaderDefault(
  source: string,
  channel: string,
  min: number,
  max: number,
  value: number,
): void {
  if (channel !== "t" || min === max) return;
  const t = within01((value - min) / (max - min));
  defaults.set(source, t);
  faders.get(source)?.(t);
}
