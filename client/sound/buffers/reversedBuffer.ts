import { finish, type LongWork, workInBreaths } from "../../core/breathe.ts";

/** Samples that are turned between two breaths of the page. */
const AT_ONCE = 250_000;

interface Reversal {
  readonly copy: AudioBuffer;
  readonly work: LongWork;
}

const reversals = new WeakMap<AudioBuffer, Reversal>();

/**
 * The buffer from its end to its start, since no source plays backwards; made once, gone with its original. The page
 * stands still for what is left to do of a long one.
 */
export function getReversedBuffer(buffer: AudioBuffer): AudioBuffer {
  const { copy, work } = reversalOf(buffer);
  finish(work);
  return copy;
}

/** Makes it bit by bit, before it is needed. Undefined when nobody has to wait for that. */
export function prepareReversed(buffer: AudioBuffer): Promise<void> | undefined {
  const { work } = reversalOf(buffer);
  return work.next().done ? undefined : workInBreaths(work);
}

function reversalOf(buffer: AudioBuffer): Reversal {
  const known = reversals.get(buffer);
  if (known) return known;
  const { numberOfChannels, length, sampleRate } = buffer;
  const copy = new AudioBuffer({ numberOfChannels, length, sampleRate });
  const reversal = { copy, work: turn(buffer, copy) };
  reversals.set(buffer, reversal);
  return reversal;
}

function* turn(buffer: AudioBuffer, copy: AudioBuffer): LongWork {
  const { length, numberOfChannels } = buffer;
  const stride = Math.ceil(AT_ONCE / numberOfChannels);
  for (let from = 0; from < length; from += stride) {
    if (from > 0) yield;
    const samples = new Float32Array(Math.min(stride, length - from));
    for (let channel = 0; channel < numberOfChannels; channel++) {
      buffer.copyFromChannel(samples, channel, from);
      copy.copyToChannel(samples.reverse(), channel, length - from - samples.length);
    }
  }
}
