const starts = new WeakMap<BaseAudioContext, number>();

/**
 * When a voice begins that could begin at `soon`: with those before it that the same frame has started, although the
 * audio clock goes on while the page works. By then it may have passed.
 */
export function commonStart(audio: BaseAudioContext, soon: number): number {
  const known = starts.get(audio);
  if (known !== undefined) return known;
  starts.set(audio, soon);
  queueMicrotask(() => starts.delete(audio));
  return soon;
}
