import { open } from "node:fs/promises";

export interface AudioLength {
  /** Seconds. */
  readonly duration?: number;
  readonly channels?: number;
}

interface AudioBytes {
  readonly size: number;
  /** Fewer bytes than asked for at the file's end. */
  at(position: number, length: number): Promise<Buffer>;
}

const known = new Map<string, AudioLength>();

/** How long a file sounds, from its headers alone. Empty for a file that does not say, or is damaged. */
export async function readAudioLength(path: string, size: number, modified: number): Promise<AudioLength> {
  const key = `${modified} ${size} ${path}`;
  const present = known.get(key);
  if (present) return present;
  const file = await open(path);
  try {
    const at = async (position: number, length: number) => {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position);
      return buffer.subarray(0, bytesRead);
    };
    const length = tidy(await measure({ size, at }).catch(() => ({})));
    if (known.size > 10_000) known.clear();
    known.set(key, length);
    return length;
  } finally {
    await file.close();
  }
}

function tidy({ duration = 0, channels = 0 }: AudioLength): AudioLength {
  return {
    ...(duration > 0 && Number.isFinite(duration) ? { duration } : {}),
    ...(channels > 0 ? { channels } : {}),
  };
}

async function measure(bytes: AudioBytes): Promise<AudioLength> {
  const head = await bytes.at(0, 64);
  const mark = head.toString("latin1", 0, 4);
  if (mark === "RIFF") return measureWave(bytes);
  if (mark === "FORM") return measureAiff(bytes);
  if (mark === "fLaC") return measureFlac(head);
  if (mark === "OggS") return measureOgg(bytes, head);
  if (head.toString("latin1", 4, 8) === "ftyp") return measureMp4(bytes);
  return measureMp3(bytes, head);
}

interface Chunk {
  readonly name: string;
  readonly start: number;
  readonly length: number;
}

/** The chunks of a file whose parts each begin with a name and a length, as WAV and AIFF have them. */
async function* chunks(bytes: AudioBytes, littleEndian: boolean): AsyncGenerator<Chunk> {
  for (let position = 12; position + 8 <= bytes.size; ) {
    const head = await bytes.at(position, 8);
    const name = head.toString("latin1", 0, 4);
    const length = littleEndian ? head.readUInt32LE(4) : head.readUInt32BE(4);
    // A power cut leaves zeros to the end of the file: millions of parts without a name.
    if (name === "\0\0\0\0") return;
    yield { name, start: position + 8, length };
    position += 8 + length + (length % 2);
  }
}

async function measureWave(bytes: AudioBytes): Promise<AudioLength> {
  let channels = 0;
  let bytesPerSecond = 0;
  for await (const { name, start, length } of chunks(bytes, true)) {
    if (name === "fmt ") {
      const format = await bytes.at(start, 12);
      channels = format.readUInt16LE(2);
      bytesPerSecond = format.readUInt32LE(8);
    }
    // A recorder that was cut off leaves a length that the file does not have.
    if (name === "data") {
      return { channels, duration: Math.min(length || bytes.size, bytes.size - start) / bytesPerSecond };
    }
  }
  return { channels };
}

async function measureAiff(bytes: AudioBytes): Promise<AudioLength> {
  for await (const { name, start } of chunks(bytes, false)) {
    if (name !== "COMM") continue;
    const common = await bytes.at(start, 18);
    // The rate is an 80-bit float: 15 bits of exponent, then the mantissa.
    const rate = common.readUInt32BE(10) * 2 ** ((common.readUInt16BE(8) & 0x7fff) - 16383 - 31);
    return { channels: common.readUInt16BE(0), duration: common.readUInt32BE(2) / rate };
  }
  return {};
}

function measureFlac(head: Buffer): AudioLength {
  const packed = head.readBigUInt64BE(18);
  const rate = Number(packed >> 44n);
  return { channels: Number((packed >> 41n) & 7n) + 1, duration: Number(packed & 0xfffffffffn) / rate };
}

async function measureOgg(bytes: AudioBytes, head: Buffer): Promise<AudioLength> {
  const packet = 27 + head.readUInt8(26);
  const isOpus = head.toString("latin1", packet, packet + 8) === "OpusHead";
  const channels = head.readUInt8(packet + (isOpus ? 9 : 11));
  const rate = isOpus ? 48_000 : head.readUInt32LE(packet + 12);
  const tail = await bytes.at(Math.max(0, bytes.size - 65_536), 65_536);
  const lastPage = tail.lastIndexOf("OggS");
  return { channels, duration: Number(tail.readBigInt64LE(lastPage + 6)) / rate };
}

async function measureMp4(bytes: AudioBytes): Promise<AudioLength> {
  for (let position = 0; position + 8 <= bytes.size; ) {
    const head = await bytes.at(position, 16);
    const short = head.readUInt32BE(0);
    const length = short === 1 ? Number(head.readBigUInt64BE(8)) : short || bytes.size - position;
    if (head.toString("latin1", 4, 8) === "moov") {
      const movie = await bytes.at(position, Math.min(length, 2 ** 22));
      const header = movie.indexOf("mvhd") + 4;
      const isLong = movie.readUInt8(header) === 1;
      const scale = movie.readUInt32BE(header + (isLong ? 20 : 12));
      const units = isLong ? Number(movie.readBigUInt64BE(header + 24)) : movie.readUInt32BE(header + 16);
      const track = movie.indexOf("mp4a");
      return { duration: units / scale, channels: track < 0 ? 0 : movie.readUInt16BE(track + 20) };
    }
    position += Math.max(length, 8);
  }
  return {};
}

const mp3Rates = [44_100, 48_000, 32_000];
/** Kilobits per second of layer III, for version 1 and for the later half-rate versions. */
const mp3Bitrates = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
];

async function measureMp3(bytes: AudioBytes, head: Buffer): Promise<AudioLength> {
  // A tag with the title and a picture may come first; its length has 7 bits in each byte.
  const tag = head.toString("latin1", 0, 3) === "ID3" ? head.subarray(6, 10) : Buffer.alloc(0);
  const start = tag.length > 0 ? 10 + tag.reduce((length, byte) => length * 128 + byte, 0) : 0;
  const frame = await bytes.at(start, 64);
  const bits = frame.readUInt32BE(0);
  const version = (bits >>> 19) & 3;
  const isLayer3 = bits >>> 21 === 0x7ff && ((bits >>> 17) & 3) === 1 && version !== 1;
  const rate = (mp3Rates[(bits >>> 10) & 3] ?? 0) / (version === 3 ? 1 : version === 2 ? 2 : 4);
  const bitrate = mp3Bitrates[version === 3 ? 0 : 1]?.[(bits >>> 12) & 15] ?? 0;
  if (!isLayer3 || !rate) return {};
  const channels = ((bits >>> 6) & 3) === 3 ? 1 : 2;
  // The first frame of a file with a changing bitrate tells how many follow.
  const info = Math.max(frame.indexOf("Xing"), frame.indexOf("Info"));
  if (info > 0 && frame.readUInt32BE(info + 4) & 1) {
    return { channels, duration: (frame.readUInt32BE(info + 8) * (version === 3 ? 1152 : 576)) / rate };
  }
  return { channels, duration: (bytes.size - start) / (bitrate * 125) };
}
