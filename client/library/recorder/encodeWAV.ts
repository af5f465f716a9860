/** 16 and 24 are whole numbers, 32 is a float. */
export type BitDepth = 16 | 24 | 32;

const HEADER_BYTES = 44;

/** Writes one sample at its place. */
const WRITERS: Readonly<Record<BitDepth, (file: DataView, at: number, sample: number) => void>> = {
  16(file, at, sample) {
    const limited = limit(sample);
    file.setInt16(at, limited * (limited < 0 ? 32_768 : 32_767), true);
  },
  24(file, at, sample) {
    const value = Math.round(limit(sample) * 8_388_607);
    file.setInt16(at, value, true);
    file.setInt8(at + 2, value >> 16);
  },
  32(file, at, sample) {
    file.setFloat32(at, sample, true);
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

  const write = WRITERS[bitsPerSample];
  for (const [channel, samples] of channelData.entries()) {
    let at = HEADER_BYTES + channel * sampleBytes;
    for (let frame = 0; frame < frames; frame++, at += frameBytes) write(file, at, samples[frame]!);
  }
  return new Blob([file.buffer], { type: "audio/wav" });
}

function limit(sample: number): number {
  return Math.max(-1, Math.min(1, sample));
}

function writeText(file: DataView, at: number, text: string): void {
  for (let index = 0; index < text.length; index++) file.setUint8(at + index, text.charCodeAt(index));
}
