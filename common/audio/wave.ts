/** A file that can be read in parts, wherever it lies. A `Blob` is one. */
export interface ReadableFile {
  readonly size: number;
  slice(from: number, to: number): { arrayBuffer(): Promise<ArrayBuffer> };
}

/** A sound file without compression: of such a one, each part can be read by itself. */
export interface Wave {
  /** What the file says of its samples. */
  readonly format: Uint8Array<ArrayBuffer>;
  readonly channels: number;
  readonly rate: number;
  /** Bytes of one sample of all channels. */
  readonly width: number;
  /** Where the samples begin and end, in bytes. */
  readonly start: number;
  readonly end: number;
  readonly seconds: number;
}

/** The sample formats that can be read: whole numbers, fractions, and either with more channels. */
const WHOLE = 1;
const FRACTION = 3;
const MORE_CHANNELS = 0xfffe;

/** Null for any other file. */
export async function readWave(file: ReadableFile): Promise<Wave | null> {
  const read = async (from: number, size: number) =>
    new Uint8Array(await file.slice(from, from + size).arrayBuffer());
  const isNamed = (bytes: Uint8Array, name: string) => String.fromCharCode(...bytes.subarray(0, 4)) === name;
  const head = await read(0, 12);
  if (!isNamed(head, "RIFF") || !isNamed(head.subarray(8), "WAVE")) return null;
  let format: Uint8Array<ArrayBuffer> | null = null;
  for (let at = 12; at + 8 <= file.size; ) {
    const part = await read(at, 8);
    const [start, size] = [at + 8, new DataView(part.buffer).getUint32(4, true)];
    if (isNamed(part, "fmt ")) format = await read(start, size);
    if (isNamed(part, "data")) return format && describe(format, start, Math.min(start + size, file.size));
    at = start + size + (size % 2);
  }
  return null;
}

function describe(format: Uint8Array<ArrayBuffer>, start: number, end: number): Wave | null {
  if (format.length < 16) return null;
  const view = new DataView(format.buffer);
  const channels = view.getUint16(2, true);
  const [rate, width] = [view.getUint32(4, true), view.getUint16(12, true)];
  if (![WHOLE, FRACTION, MORE_CHANNELS].includes(view.getUint16(0, true)) || !rate || !width || !channels)
    return null;
  return { format, channels, rate, width, start, end, seconds: (end - start) / (rate * width) };
}

/** Reads one number, from -1 to 1, at a byte. Null for samples of an unusual kind. */
export function sampleReader({
  format,
  channels,
  width,
}: Wave): ((view: DataView, at: number) => number) | null {
  const head = new DataView(format.buffer);
  const kind = head.getUint16(0, true);
  // With more channels, the sample format itself stands further behind.
  const isFraction =
    (kind === MORE_CHANNELS && format.length >= 26 ? head.getUint16(24, true) : kind) === FRACTION;
  const bits = (width / channels) * 8;
  if (isFraction) {
    if (bits === 32) return (view, at) => view.getFloat32(at, true);
    return bits === 64 ? (view, at) => view.getFloat64(at, true) : null;
  }
  if (bits === 8) return (view, at) => view.getUint8(at) / 128 - 1;
  if (bits === 16) return (view, at) => view.getInt16(at, true) / 2 ** 15;
  // A picture would not show the lowest of the three bytes.
  if (bits === 24) return (view, at) => view.getInt16(at + 1, true) / 2 ** 15;
  return bits === 32 ? (view, at) => view.getInt32(at, true) / 2 ** 31 : null;
}
