/** Channels that no browser brings to two ears by itself: of six the fourth, and of an unusual number all but two. */
function unheardOf(channels: number): number[] {
  if (channels <= 2 || channels === 4) return [];
  return channels === 6 ? [3] : Array.from({ length: channels - 2 }, (_, index) => index + 2);
}

/** Lets every channel of a file be heard. What the browser would leave out comes from the middle. */
export function connectAllChannels(source: AudioBufferSourceNode, output: GainNode): void {
  source.connect(output);
  const { context } = source;
  const channels = source.buffer?.numberOfChannels ?? 1;
  const unheard = unheardOf(channels);
  if (unheard.length === 0) return;
  // Else all that comes in would be brought to the number of the file's channels first.
  Object.assign(output, { channelCount: 2, channelCountMode: "explicit" });
  const splitter = new ChannelSplitterNode(context, { numberOfOutputs: channels });
  const middle = new GainNode(context, { gain: Math.SQRT1_2 });
  source.connect(splitter);
  for (const channel of unheard) splitter.connect(middle, channel);
  middle.connect(output);
}
