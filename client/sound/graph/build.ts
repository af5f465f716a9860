/** A part of the audio graph: what it takes in, and what it gives on. */
export interface GraphPart {
  readonly input: AudioNode;
  readonly output: AudioNode;
}

/** Builders take any context, so that a test renders offline what performers hear on stage. */
export type Build<Settings, Part extends GraphPart = GraphPart> = (
  audio: BaseAudioContext,
  settings: Settings,
) => Part;

/**
 * Where all that passes a bus stands between left and right. A limiter before it gives on two channels in some browsers
 * and one in others, which a panner then lets through 3 dB softer: here it is always two.
 */
export const buildBusPan = (audio: BaseAudioContext): StereoPannerNode =>
  new StereoPannerNode(audio, { channelCount: 2, channelCountMode: "explicit" });

/** Seconds in which a control comes close to its new value: a jump would click. */
const GLIDE = 0.02;

/** Moves a parameter to a value as a hand would, from now on. */
export function glide(parameter: AudioParam, value: number, { currentTime }: BaseAudioContext): void {
  parameter.setTargetAtTime(value, currentTime, GLIDE);
}

/** Remembers where controls stand as they are built. The answer puts them back there at a moment of the audio clock. */
export function keepBuilt(...controls: readonly AudioParam[]): (at: number) => void {
  const built = controls.map((control) => [control, control.value] as const);
  return (at) => {
    for (const [control, value] of built) control.cancelScheduledValues(at).setValueAtTime(value, at);
  };
}

/** Exponential ramps end here, since they never reach 0. It is 80 dB below full level. */
export const SILENCE = 0.0001;

/** Takes a level from where it is to another one, as ears expect a fade. */
export function fadeTo(level: AudioParam, value: number, now: number, until: number): void {
  const current = Math.max(SILENCE, level.value);
  level.cancelScheduledValues(now);
  level.setValueAtTime(current, now);
  level.exponentialRampToValueAtTime(Math.max(SILENCE, value), until);
}

/** While an audio clock stands still, nothing planned for later comes. An offline one only waits for its next step. */
export function standsStill(context: BaseAudioContext): boolean {
  return context instanceof AudioContext && context.state !== "running";
}
