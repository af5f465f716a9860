import { SOUND_MEMORY } from "../../limits.ts";
import { workBeside } from "../../workBeside.ts";

export interface AudioLength {
  /** Seconds. */
  readonly duration?: number;
  readonly channels?: number;
}

/** Those that are read just now, too. By file: one that is written again is another. */
const known = new Map<string, Promise<AudioLength>>();

const measure = workBeside<string, AudioLength>("audioLengthProcess.js", SOUND_MEMORY);

/** How long a file sounds, by what it says itself. Empty for one that does not say, or is damaged. */
export function readAudioLength(path: string, size: number, modified: number): Promise<AudioLength> {
  const key = `${modified} ${size} ${path}`;
  if (known.size > 10_000) known.clear();
  const length =
    known.get(key) ??
    measure(path).catch((error) => {
      console.warn(`[audio] The length of ${path} cannot be read now:`, error.message);
      // Another file may have been the reason.
      known.delete(key);
      return {};
    });
  known.set(key, length);
  return length;
}
