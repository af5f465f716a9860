/**
 * A sound file of one channel.
 * @param {ArrayLike<number>} samples from -1 to 1
 * @param {number} rate samples in a second
 */
export function wavFile(samples, rate) {
  const bytes = Buffer.alloc(44 + samples.length * 2);
  bytes.write("RIFF", 0);
  bytes.writeUInt32LE(bytes.length - 8, 4);
  bytes.write("WAVEfmt ", 8);
  // 16 bytes of format: whole numbers, one channel, and two bytes for each sample.
  bytes.writeUInt32LE(16, 16);
  bytes.writeUInt16LE(1, 20);
  bytes.writeUInt16LE(1, 22);
  bytes.writeUInt32LE(rate, 24);
  bytes.writeUInt32LE(rate * 2, 28);
  bytes.writeUInt16LE(2, 32);
  bytes.writeUInt16LE(16, 34);
  bytes.write("data", 36);
  bytes.writeUInt32LE(samples.length * 2, 40);
  for (let index = 0; index < samples.length; index++) {
    bytes.writeInt16LE(Math.round((samples[index] ?? 0) * 32_767), 44 + index * 2);
  }
  return bytes;
}
