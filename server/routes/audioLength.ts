import { type IFormat, parseFromTokenizer } from "music-metadata";
import { fromFile, ReadAheadTokenizer } from "strtok3";

export interface AudioLength {
  /** Seconds. */
  readonly duration?: number;
  readonly channels?: number;
}

/** A damaged file can have millions of empty parts, and nobody waits for their end. */
const PATIENCE_MS = 1000;

const known = new Map<string, AudioLength>();

/** How long a file sounds, by its headers. Empty for a file that does not say, or is damaged. */
export async function readAudioLength(path: string, size: number, modified: number): Promise<AudioLength> {
  const key = `${modified} ${size} ${path}`;
  const length = known.get(key) ?? (await measure(path).catch(() => ({})));
  if (known.size > 10_000) known.clear();
  known.set(key, length);
  return length;
}

async function measure(path: string): Promise<AudioLength> {
  const file = await fromFile(path, { abortSignal: AbortSignal.timeout(PATIENCE_MS) });
  let found: IFormat | undefined;
  try {
    const read = parseFromTokenizer(new ReadAheadTokenizer(file), {
      ...{ duration: true, skipCovers: true, skipPostHeaders: true },
      observer({ metadata }) {
        found = metadata.format;
      },
    });
    // What browsers record says nowhere how long it is, and cannot be read to its end.
    const format = await read.then(
      (whole) => whole.format,
      () => found,
    );
    const { duration = 0, numberOfChannels: channels = 0 } = format ?? {};
    return { ...(duration > 0 && { duration }), ...(channels > 0 && { channels }) };
  } finally {
    await file.close();
  }
}
