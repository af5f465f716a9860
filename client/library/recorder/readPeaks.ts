/** Samples that one look takes together. */
const WINDOW = 2048;

/** Answers how high the latest samples of a node are, each of its channels by itself: a mean would hide the louder. */
export function readPeaks(source: AudioNode, channels: number): () => number {
  const { context } = source;
  const split = new ChannelSplitterNode(context, { numberOfOutputs: channels });
  source.connect(split);
  const analysers = Array.from({ length: channels }, (_, channel) => {
    const analyser = new AnalyserNode(context, { fftSize: WINDOW });
    split.connect(analyser, channel);
    return analyser;
  });
  const samples = new Float32Array(WINDOW);
  return () => {
    let peak = 0;
    for (const analyser of analysers) {
      analyser.getFloatTimeDomainData(samples);
      peak = Math.max(peak, peakOf(samples));
    }
    return peak;
  };
}

export function peakOf(samples: Float32Array): number {
  let peak = 0;
  for (const sample of samples) peak = Math.max(peak, Math.abs(sample));
  return peak;
}

/** Decibels below full scale; minus infinity for silence. */
export function decibels(peak: number): number {
  return 20 * Math.log10(peak);
}
