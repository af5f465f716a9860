import { type Outline, outlineOf } from "./outline.ts";
import type { Piece } from "./pieces.ts";
import { prepareReversed } from "./reversedBuffer.ts";
import { Tape } from "./tape.ts";

/** What a voice can play: all samples of a short sound, or a tape that has a few at a time. */
export type Sound = AudioBuffer | Tape;

/** What is to be played from a place of a sound on, in seconds. Null while it is on its way. */
export function pieceAt(sound: Sound, seconds: number, isReversed: boolean): Piece | null {
  return sound instanceof Tape
    ? sound.pieceAt(seconds, isReversed)
    : { buffer: sound, at: 0, from: 0, to: sound.duration };
}

/** Has it ready to be played from a place on. Undefined when nobody has to wait for that. */
export function prepareSound(sound: Sound, seconds: number, isReversed: boolean): Promise<void> | undefined {
  if (sound instanceof Tape) return sound.ready(seconds, isReversed);
  return isReversed ? prepareReversed(sound) : undefined;
}

export const lookOf = (sound: Sound): Outline => (sound instanceof Tape ? sound.outline : outlineOf(sound));
