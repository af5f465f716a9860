import { sharedAudioCtx } from "../graph/audioContext.ts";
import { decode, PIECE, type PieceSource, SEAM } from "./pieces.ts";

/**
 * An MP3 file is a row of frames. A few of them behind the first, which says what encoders add at the beginning, are a file
 * of their own: every browser decodes it to the same samples as the whole.
 */

/** Kilobits a second by the number that a frame gives, in its two versions. */
const BITRATES = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0],
] as const;
const RATES = [44_100, 48_000, 32_000, 0] as const;
/** Frames that a decoder takes to find into a sound, and bytes: each frame may need what others had no use for. */
const SETTLING = 4;
const SETTLING_BYTES = 1000;
/** Bytes that are looked through in one go. */
const AT_ONCE = 2 ** 20;

interface Frame {
  readonly size: number;
  readonly rate: number;
  readonly samples: number;
  readonly channels: number;
}

/** Null for any other file, and for one with something else between its frames. */
export async function readMp3(file: Blob): Promise<PieceSource | null> {
  const head = new DataView(await file.slice(0, 4096).arrayBuffer());
  const start = textAt(head, 0, 3) === "ID3" ? 10 + syncSafe(head, 6) : 0;
  const beginning = new DataView(await file.slice(start, start + 4096).arrayBuffer());
  const first = frameAt(beginning, 0);
  if (!first) return null;
  const places = await findFrames(file, start, first);
  if (!places) return null;
  const info = readInfo(beginning, first);
  const count = places.length - 1 - (info ? 1 : 0);
  const { rate, samples, channels } = first;
  const placeOf = (frame: number) =>
    places[Math.min(places.length - 1, Math.max(0, frame) + (info ? 1 : 0))]!;
  const isWhole = (frame: number) => Number.isInteger((frame * samples * sharedAudioCtx.sampleRate) / rate);
  return {
    seconds: (count * samples - (info?.added ?? 0)) / rate,
    channels,
    async decode(index) {
      const [from, to] = [index * PIECE, (index + 1) * PIECE];
      let begin = Math.max(0, Math.floor(((from - SEAM) * rate) / samples) - SETTLING);
      const settled = placeOf(begin + SETTLING);
      // Else its samples would lie between those of its neighbours.
      while (begin > 0 && (settled - placeOf(begin) < SETTLING_BYTES || !isWhole(begin))) begin--;
      const end = Math.ceil(((to + SEAM) * rate) / samples) + SETTLING;
      const parts = [file.slice(start, info ? placeOf(0) : start), file.slice(placeOf(begin), placeOf(end))];
      return { buffer: await decode(new Blob(parts)), at: (begin * samples) / rate, from, to };
    },
  };
}

/** Where each frame begins, and where the last one ends. */
async function findFrames(file: Blob, start: number, { rate, samples }: Frame): Promise<number[] | null> {
  const places = [start];
  let at = start;
  for (let from = start; at + 4 <= file.size; from = at) {
    const view = new DataView(await file.slice(from, from + AT_ONCE).arrayBuffer());
    let frame = frameAt(view, at - from);
    if (!frame) break;
    for (; frame && at + frame.size <= file.size; frame = frameAt(view, at - from)) {
      if (frame.rate !== rate || frame.samples !== samples) return null;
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

/** What the first frame says in place of sound: how many samples the encoder has added. Null when it is one like the others. */
function readInfo(view: DataView, { samples, channels }: Frame): { readonly added: number } | null {
  const at = 4 + (samples === 1152 ? [17, 32] : [9, 17])[channels - 1]!;
  if (!["Info", "Xing"].includes(textAt(view, at, 4))) return null;
  const flags = view.getUint32(at + 4);
  const behind =
    at + 8 + (flags & 1 ? 4 : 0) + (flags & 2 ? 4 : 0) + (flags & 4 ? 100 : 0) + (flags & 8 ? 4 : 0);
  const delays = (view.getUint8(behind + 21) << 16) | view.getUint16(behind + 22);
  // Behind the name of the encoder.
  return { added: view.getUint32(behind) ? (delays >>> 12) + (delays & 0xfff) : 0 };
}

const textAt = (view: DataView, at: number, length: number) =>
  String.fromCharCode(...new Uint8Array(view.buffer, at, length));

/** Seven bits of each byte count. */
const syncSafe = (view: DataView, at: number) =>
  [0, 1, 2, 3].reduce((size, index) => size * 128 + (view.getUint8(at + index) & 127), 0);
