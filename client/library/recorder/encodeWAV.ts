/** 16 and 24 are whole numbers, 32 is a float. */
export type BitDepth = 16 | 24 | 32;

const HEADER_BYTES = 44;

/**
 * Writes a channel's samples, each `step` places after the one before. Whole typed arrays, as fast as a long take needs:
 * like the file, every device with a browser puts the lowest byte first.
 */
type Writer = (file: ArrayBuffer, samples: Float32Array, channel: number, step: number) => void;

const WRITERS: Readonly<Record<BitDepth, Writer>> = {
  16(file, samples, channel, step) {
    const data = new Int16Array(file, HEADER_BYTES);
    for (let frame = 0, at = channel; frame < samples.length; frame++, at += step) {
      const sample = limit(samples[frame]!);
      data[at] = sample * (sample < 0 ? 32_768 : 32_767);
    }
  },
  24(file, samples, channel, step) {
    const data = new Uint8Array(file, HEADER_BYTES);
    for (let frame = 0, at = channel * 3; frame < samples.length; frame++, at += step * 3) {
      const value = Math.round(limit(samples[frame]!) * 8_388_607);
      data[at] = value;
      data[at + 1] = value >> 8;
      data[at + 2] = value >> 16;
    }
  },
  32(file, samples, channel, step) {
    const data = new Float32Array(file, HEADER_BYTES);
    for (let frame = 0, at = channel; frame < samples.length; frame++, at += step) data[at] = samples[frame]!;
  },
};

/** A WAV file of channels that are equally long, at full scale from -1 to 1. It is written once, into its whole size. */
export function encodeWAV(
  channelData: readonly Float32Array[],
  sampleRate: number,
  bitsPerSample: BitDepth = 16,
): Blob {
  const channels = channelData.length;
  const frames = channelData[0]?.length ?? 0;
  const sampleBytes = bitsPerSample / 8;
  const frameBytes = channels * sampleBytes;
  const dataBytes = frames * frameBytes;
  const file = new DataView(new ArrayBuffer(HEADER_BYTES + dataBytes));
  writeText(file, 0, "RIFF");
  file.setUint32(4, HEADER_BYTES - 8 + dataBytes, true);
  writeText(file, 8, "WAVEfmt ");
  file.setUint32(16, 16, true);
  file.setUint16(20, bitsPerSample === 32 ? 3 : 1, true);
  file.setUint16(22, channels, true);
  file.setUint32(24, sampleRate, true);
  file.setUint32(28, sampleRate * frameBytes, true);
  file.setUint16(32, frameBytes, true);
  file.setUint16(34, bitsPerSample, true);
  writeText(file, 36, "data");
  file.setUint32(40, dataBytes, true);

  for (const [channel, samples] of channelData.entries()) {
    WRITERS[bitsPerSample](file.buffer, samples, channel, channels);
  }
  return new Blob([file.buffer], { type: "audio/wav" });
}

function limit(sample: number): number {
  return Math.max(-1, Math.min(1, sample));
}

function writeText(file: DataView, at: number, text: string): void {
  for (let index = 0; index < text.length; index++) file.setUint8(at + index, text.charCodeAt(index));
}
