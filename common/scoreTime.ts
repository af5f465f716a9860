/** Where a moment of the score lies on the drawing, and back: the room and every page use these two, so that they agree. */
export interface ScoreSpan {
  /** Length along the scroll axis, in world units. */
  readonly scoreWidth: number;
  /** Length in ms of score time. */
  readonly duration: number;
  /** The score begins at its full width and runs toward 0. */
  readonly reversed?: boolean;
}

/** Score time in ms at position `x`; undefined while the score's length is unknown. */
export function scoreTimeAt(x: number, span: ScoreSpan): number | undefined {
  if (!isMeasured(span) || !Number.isFinite(x)) return undefined;
  const share = x / span.scoreWidth;
  return (span.reversed ? 1 - share : share) * span.duration;
}

/** Position at `scoreMs` of score time; undefined while the score's length is unknown. */
export function positionAt(scoreMs: number, span: ScoreSpan): number | undefined {
  if (!isMeasured(span) || !Number.isFinite(scoreMs)) return undefined;
  const share = scoreMs / span.duration;
  return (span.reversed ? 1 - share : share) * span.scoreWidth;
}

function isMeasured({ scoreWidth, duration }: ScoreSpan): boolean {
  return scoreWidth > 0 && duration > 0 && Number.isFinite(scoreWidth) && Number.isFinite(duration);
}
