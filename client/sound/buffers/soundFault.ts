import type { MediaFault } from "../../files/mediaFaults.ts";
import { noteForeignFile, noteProblem } from "../../score/problems.ts";

/** A sound file can't be played here, whoever tries it again. */
export class SoundFault extends Error {
  readonly kind: MediaFault | "missing";

  constructor(kind: MediaFault | "missing", message: string) {
    super(message);
    this.kind = kind;
  }
}

/** Says on the screen why a file that is there stays silent. Only a cue knows whether a missing one ought to be there. */
export function tellFault(filename: string, error: unknown): void {
  const kind = error instanceof SoundFault ? error.kind : null;
  if (kind === "foreign") noteForeignFile(filename);
  if (kind === "damaged") noteProblem(filename, `“${filename}” is damaged, or is no sound file.`);
  if (kind === "unsure")
    noteProblem(
      filename,
      `“${filename}” is damaged, or written in a way that this device can't play. Saved as WAV or MP3, it plays on all devices.`,
    );
}

const MEGABYTE = 1_000_000;

/** Long sounds are read while they play, but only a WAV or an MP3 can be. */
export function tellTooLarge(filename: string, bytes: number): void {
  const size = `${Math.round(bytes / MEGABYTE / 100) * 100} MB`;
  noteProblem(
    filename,
    `“${filename}” takes ${size} of memory on each device, more than a tablet has. Saved as WAV or MP3, it takes next to nothing.`,
  );
}
