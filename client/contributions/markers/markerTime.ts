/** A pause of the score or of a marker. */
export interface TimedPause {
  /** World units. */
  readonly x: number;
  /** Seconds. */
  readonly dur: number;
  /** Those of one name are one pause. */
  readonly uid?: string;
}

/** When the playhead, playing at speed 1, comes to a place, with what it has paused before; empty without a duration. */
export function timeText(
  scoreMs: number | undefined,
  pauses: readonly TimedPause[],
  isBefore: (x: number) => boolean,
): string {
  if (scoreMs === undefined) return "";
  const met = pauses.filter(({ x }) => isBefore(x));
  const paused = met
    .filter(({ uid }, at) => !uid || met.findIndex((other) => other.uid === uid) === at)
    .reduce((sum, { dur }) => sum + dur, 0);
  const seconds = scoreMs / 1000;
  const base = clock(seconds);
  return paused > 0 ? `${base} (+${Math.round(paused)}s pauses = ${clock(seconds + paused)})` : base;
}

/** "M:SS", or "H:MM:SS" from one hour on. */
function clock(time: number): string {
  const whole = Math.floor(Math.abs(time));
  const [hours, minutes, seconds] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60];
  const two = (part: number) => String(part).padStart(2, "0");
  return hours > 0 ? `${hours}:${two(minutes)}:${two(seconds)}` : `${minutes}:${two(seconds)}`;
}
