/**
 * A sound file.
 * @param {ArrayLike<number>} samples from -1 to 1; those of several channels take turns
 * @param {number} rate samples of each channel in a second
 * @param {number} channels
 */
export function wavFile(samples, rate, channels = 1) {
  const bytes = Buffer.alloc(44 + samples.length * 2);
  bytes.write("RIFF", 0);
  bytes.writeUInt32LE(bytes.length - 8, 4);
  bytes.write("WAVEfmt ", 8);
  // 16 bytes of format: whole numbers, and two bytes for each sample.
  bytes.writeUInt32LE(16, 16);
  bytes.writeUInt16LE(1, 20);
  bytes.writeUInt16LE(channels, 22);
  bytes.writeUInt32LE(rate, 24);
  bytes.writeUInt32LE(rate * channels * 2, 28);
  bytes.writeUInt16LE(channels * 2, 32);
  bytes.writeUInt16LE(16, 34);
  bytes.write("data", 36);
  bytes.writeUInt32LE(samples.length * 2, 40);
  for (let index = 0; index < samples.length; index++) {
    bytes.writeInt16LE(Math.round((samples[index] ?? 0) * 32_767), 44 + index * 2);
  }
  return bytes;
}
