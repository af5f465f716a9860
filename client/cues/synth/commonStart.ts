/** One instant on both clocks. */
interface Moment {
  /** Seconds of the audio clock. */
  readonly at: number;
  /** Ms of the page's clock. */
  readonly now: number;
}

const moments = new WeakMap<BaseAudioContext, Moment>();

/**
 * When a voice begins that could begin at `soon`: with those before it that the same frame has started, although the
 * audio clock goes on while the page works. By then it may have passed.
 */
export function commonStart(audio: BaseAudioContext, soon: number): Moment {
  const known = moments.get(audio);
  if (known) return known;
  const moment = { at: soon, now: performance.now() };
  moments.set(audio, moment);
  queueMicrotask(() => moments.delete(audio));
  return moment;
}
