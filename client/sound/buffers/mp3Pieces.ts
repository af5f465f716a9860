import { readMp3Frames } from "../../../common/audio/mp3Frames.ts";
import type { ReadableFile } from "../../../common/audio/wave.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { askAbout } from "./askAbout.ts";
import { decode, PIECE, type PieceSource, SEAM } from "./pieces.ts";
import { ServedFile } from "./servedFile.ts";

/** Frames that a decoder takes to find into a sound, and bytes: each frame may need what others had no use for. */
const SETTLING = 4;
const SETTLING_BYTES = 1000;

/** Frames of an MP3 behind a head of their own are a file that decodes to the same samples. Null for any other file. */
export async function readMp3(file: ReadableFile, filename = ""): Promise<PieceSource | null> {
  const isServed = file instanceof ServedFile;
  // To look for them here, all of it would have to be fetched.
  const mp3 = await readMp3Frames(file, isServed ? () => framesOnServer(filename) : undefined);
  if (!mp3) return null;
  const { rate, samples, channels, places, added, headFor } = mp3;
  const last = places.length - 1;
  const placeOf = (frame: number) => places[Math.min(last, frame)]!;
  const byteAt = (seconds: number) => placeOf(Math.floor((Math.max(0, seconds) * rate) / samples));
  const isWhole = (frame: number) => Number.isInteger((frame * samples * sharedAudioCtx.sampleRate) / rate);
  return {
    seconds: (last * samples - added) / rate,
    channels,
    async decode(index) {
      const [from, to] = [index * PIECE, (index + 1) * PIECE];
      const heard = Math.max(0, Math.floor(((from - SEAM) * rate) / samples));
      let begin = Math.max(0, heard - SETTLING);
      // Else its samples would lie between those of its neighbours.
      while (begin > 0 && (placeOf(heard) - placeOf(begin) < SETTLING_BYTES || !isWhole(begin))) begin--;
      const end = Math.min(last, Math.ceil(((to + SEAM) * rate) / samples) + SETTLING);
      const frames = await file.slice(placeOf(begin), placeOf(end)).arrayBuffer();
      const whole = new Blob([headFor(end - begin, frames.byteLength), frames]);
      return { buffer: await decode(whole), at: (begin * samples) / rate, from, to };
    },
    ...(isServed && { fetchAhead: (from, to) => void file.fetchAhead(byteAt(from), byteAt(to)) }),
  };
}

async function framesOnServer(filename: string): Promise<readonly number[] | null> {
  const answer = await askAbout(filename, "frames").catch(() => new ArrayBuffer());
  return answer.byteLength > 0 ? Array.from(new Uint32Array(answer)) : null;
}
