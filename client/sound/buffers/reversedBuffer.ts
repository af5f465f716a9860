const reversed = new WeakMap<AudioBuffer, AudioBuffer>();

/** The buffer from its end to its start, since no source plays backwards; made once, gone with its original. */
export function getReversedBuffer(buffer: AudioBuffer): AudioBuffer {
  const known = reversed.get(buffer);
  if (known) return known;
  const { numberOfChannels, length, sampleRate } = buffer;
  const copy = new AudioBuffer({ numberOfChannels, length, sampleRate });
  for (let channel = 0; channel < numberOfChannels; channel++) {
    copy.copyToChannel(buffer.getChannelData(channel).toReversed(), channel);
  }
  reversed.set(buffer, copy);
  return copy;
}
