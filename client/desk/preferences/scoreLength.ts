/** How long a score is on paper and in time, as the dialog tells its composer. */
export interface ScoreLength {
  readonly minutes: number;
  readonly speed: number;
  /** World units. */
  readonly scoreWidth: number;
  /** World units per second. */
  readonly targetRate: number;
}

export function describeRate({ minutes, speed, scoreWidth }: ScoreLength): string {
  const seconds = minutes * 60;
  const rate = seconds > 0 ? (scoreWidth / seconds) * speed : 0;
  return `Current: ${scoreWidth.toFixed(0)} px ÷ ${seconds.toFixed(0)}s × ${speed} = ${rate.toFixed(1)} px/sec`;
}

export function describeNeededWidth({ minutes, speed, targetRate }: ScoreLength): string {
  const seconds = minutes * 60;
  const width = seconds > 0 ? (targetRate * seconds) / speed : 0;
  return `Need: ${targetRate} px/sec × ${seconds.toFixed(0)}s ÷ ${speed} = ${width.toFixed(0)} px score`;
}
