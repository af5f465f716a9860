import { ownTimeOf, roomTimeOf } from "../../transport/room/roomNow.ts";
import { audioClockAt } from "../audioClock.ts";

/** Seconds by which nobody hears that two devices are apart. */
const TOLERANCE = 0.0015;
/** Seconds from which it has been held on purpose, as by a mute, and goes on from where it stood. */
const HELD = 0.5;
/** Share of a stretch by which it is played shorter or longer: nobody hears it as another pitch. */
const MOST = 0.002;
/** Seconds by which the page's clock and the audio clock may tell another time of the same. */
const UNSURE = 0.2;

/**
 * Ms from where the playhead meets a sound until a usual device lets it be heard. All of them keep to that, so that a tape
 * goes with the short sounds beside it.
 */
const USUAL_MS = 50;

/**
 * Keeps a long sound with the room: it begins on each device in a frame of its own, and no two audio clocks run equally
 * fast. Within an hour they can be a third of a second apart.
 */
export class Pace {
  /** When it is heard first by all, on the room's clock. */
  private readonly instant: number;
  /** When it has begun here, on the audio clock, to have come as far as it has. */
  private begun: number;

  /** `instant` is when the playhead has met it, on the page's clock. */
  constructor(instant: number) {
    const heardAt = instant + USUAL_MS;
    this.instant = roomTimeOf(heardAt);
    this.begun = audioClockAt(heardAt);
  }

  /**
   * Begins at a time of the audio clock, for whom it has begun about so many seconds ago. Answers how many exactly: only
   * the audio clock can tell, though not in its first moments.
   */
  join(time: number, missed: number): number {
    const passed = time - this.begun;
    const exactly = missed > 0 && Math.abs(passed - missed) < UNSURE ? passed : missed;
    this.begun = time - exactly;
    return exactly;
  }

  /** To be called now and then: of more answers, the audio clock makes a better one. */
  look(): void {
    audioClockAt(0);
  }

  /** Notes that the sound is so many seconds later than it was to be. */
  slip(seconds: number): void {
    this.begun += seconds;
  }

  /** By how much the next so many seconds are played shorter, to be where the room is: 0 when nobody hears it. */
  gainWithin(seconds: number): number {
    const late = this.begun - audioClockAt(ownTimeOf(this.instant));
    if (Math.abs(late) < TOLERANCE || Math.abs(late) > HELD) return 0;
    const gained = Math.max(-seconds * MOST, Math.min(seconds * MOST, late));
    this.begun -= gained;
    return gained;
  }
}
