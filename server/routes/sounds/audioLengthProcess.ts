/** Reads sound files beside the server: it goes through whole ones, and would hold up the room's clock. */
import { type IFormat, parseFromTokenizer } from "music-metadata";
import { fromFile, ReadAheadTokenizer } from "strtok3";
import { doWork } from "../../workBeside.ts";
import type { AudioLength } from "./audioLength.ts";

/** A damaged file can have millions of empty parts, and nobody waits for their end. */
const PATIENCE_MS = 10_000;

doWork((path: string) => measure(path).catch((): AudioLength => ({})));

async function measure(path: string): Promise<AudioLength> {
  const file = await fromFile(path, { abortSignal: AbortSignal.timeout(PATIENCE_MS) });
  let found: IFormat | undefined;
  try {
    const read = parseFromTokenizer(new ReadAheadTokenizer(file), {
      duration: true,
      skipCovers: true,
      skipPostHeaders: true,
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
