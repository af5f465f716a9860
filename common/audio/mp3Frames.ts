import type { ReadableFile } from "./wave.ts";

/** An MP3 is a row of frames. The first may have no sound, but say how many follow, and what encoders add at both ends. */
export interface Mp3 {
  /** Samples of each channel in a second, and in a frame. */
  readonly rate: number;
  readonly samples: number;
  readonly channels: number;
  /** Where each frame that sounds begins in the file, and where the last one ends. */
  readonly places: readonly number[];
  /** Samples that are no part of the sound. */
  readonly added: number;
  /** A first frame for a file that has only some of the frames, in so many bytes. Empty where there is none. */
  headFor(frames: number, bytes: number): Uint8Array<ArrayBuffer>;
}

/** Kilobits a second by the number that a frame gives, in its two versions. */
const BITRATES = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0],
] as const;
const RATES = [44_100, 48_000, 32_000, 0] as const;
/** Bytes that are looked through in one go. */
const AT_ONCE = 2 ** 20;
/** More than three hours. A file can be made of millions, which nobody has room for. */
const MOST_FRAMES = 500_000;

interface Frame {
  readonly size: number;
  readonly rate: number;
  readonly samples: number;
  readonly channels: number;
}

/** Null for any other file, and for one with something else between its frames. */
export async function readMp3Frames(
  file: ReadableFile,
  find: (file: ReadableFile) => Promise<readonly number[] | null> = findMp3Frames,
): Promise<Mp3 | null> {
  if (!beginsAsMp3(await file.slice(0, 10).arrayBuffer())) return null;
  const places = await find(file);
  const [start = 0, end = 0] = places ?? [];
  const view = new DataView(await file.slice(start, end).arrayBuffer());
  const first = frameAt(view, 0);
  if (!places || !first) return null;
  const about = readHead(view, first);
  return { ...first, ...about, places: about.isHead ? places.slice(1) : places };
}

function beginsAsMp3(bytes: ArrayBuffer): boolean {
  const view = new DataView(bytes);
  return bytes.byteLength === 10 && (textAt(view, 0, 3) === "ID3" || frameAt(view, 0) !== null);
}

/** Where each frame begins, also the first without sound, and where the last one ends. */
export async function findMp3Frames(file: ReadableFile): Promise<readonly number[] | null> {
  const view = new DataView(await file.slice(0, 10).arrayBuffer());
  const start = textAt(view, 0, 3) === "ID3" ? 10 + syncSafe(view, 6) : 0;
  const first = frameAt(new DataView(await file.slice(start, start + 4).arrayBuffer()), 0);
  return first && findFrames(file, start, first);
}

async function findFrames(
  file: ReadableFile,
  start: number,
  { rate, samples }: Frame,
): Promise<number[] | null> {
  const places = [start];
  let at = start;
  for (let from = start; at + 4 <= file.size; from = at) {
    const view = new DataView(await file.slice(from, from + AT_ONCE).arrayBuffer());
    let frame = frameAt(view, at - from);
    if (!frame) break;
    for (; frame && at + frame.size <= file.size; frame = frameAt(view, at - from)) {
      if (frame.rate !== rate || frame.samples !== samples || places.length > MOST_FRAMES) return null;
      at += frame.size;
      places.push(at);
    }
    if (frame) break;
    // What was cut off by the end of the part is read with the next.
    if (at - from + 4 <= view.byteLength) break;
  }
  // Behind the sound, its title may stand once more.
  return file.size - at < AT_ONCE / 4 ? places : null;
}

function frameAt(view: DataView, at: number): Frame | null {
  if (at + 4 > view.byteLength) return null;
  const head = view.getUint32(at);
  const [version, layer] = [(head >>> 19) & 3, (head >>> 17) & 3];
  if (head >>> 21 !== 0x7ff || layer !== 1 || version === 1) return null;
  const isFirst = version === 3;
  const bitrate = BITRATES[isFirst ? 0 : 1][(head >>> 12) & 15]!;
  const rate = RATES[(head >>> 10) & 3]! / (isFirst ? 1 : version === 2 ? 2 : 4);
  if (!bitrate || !rate) return null;
  const samples = isFirst ? 1152 : 576;
  const size = Math.floor((samples * 125 * bitrate) / rate) + ((head >>> 9) & 1);
  return { size, rate, samples, channels: (head >>> 6) % 4 === 3 ? 1 : 2 };
}

/** Flags of a first frame without sound, and how many bytes it has for each of them. */
const FRAMES = 1;
const BYTES = 2;
const LENGTHS: readonly (readonly [flag: number, bytes: number])[] = [
  [FRAMES, 4],
  [BYTES, 4],
  [4, 100],
  [8, 4],
];
/** How many bytes behind the beginning of what the encoder says of itself a checksum of all before it stands. */
const SUM = 34;

function readHead(view: DataView<ArrayBuffer>, { samples, channels }: Frame) {
  const at = 4 + (samples === 1152 ? [17, 32] : [9, 17])[channels - 1]!;
  if (!["Info", "Xing"].includes(textAt(view, at, 4)))
    return { isHead: false, added: 0, headFor: () => new Uint8Array() };
  const flags = view.getUint32(at + 4);
  const placeBehind = (until: number) =>
    LENGTHS.reduce((place, [flag, bytes]) => place + (flag < until && flags & flag ? bytes : 0), at + 8);
  const encoder = placeBehind(Number.POSITIVE_INFINITY);
  const hasEncoder = encoder + SUM + 2 <= view.byteLength && view.getUint32(encoder) !== 0;
  const delays = hasEncoder ? view.getUint32(encoder + 20) & 0xff_ff_ff : 0;
  return {
    isHead: true,
    added: (delays >>> 12) + (delays & 0xfff),
    headFor(frames: number, bytes: number) {
      const copy = new DataView(view.buffer.slice(0));
      if (flags & FRAMES) copy.setUint32(placeBehind(FRAMES), frames);
      if (flags & BYTES) copy.setUint32(placeBehind(BYTES), bytes + copy.byteLength);
      const head = new Uint8Array(copy.buffer);
      if (hasEncoder) copy.setUint16(encoder + SUM, sumOf(head.subarray(0, encoder + SUM)));
      return head;
    },
  };
}

/** The sum of 16 bits that encoders write, by the polynomial 0x8005 turned round. */
function sumOf(bytes: Uint8Array): number {
  let sum = 0;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? (sum >>> 1) ^ 0xa001 : sum >>> 1;
  }
  return sum;
}

const textAt = (view: DataView, at: number, length: number) =>
  String.fromCharCode(...new Uint8Array(view.buffer, at, length));

/** Seven bits of each byte count. */
const syncSafe = (view: DataView, at: number) =>
  [0, 1, 2, 3].reduce((size, index) => size * 128 + (view.getUint8(at + index) & 127), 0);
