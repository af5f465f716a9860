/** Share of the smaller of score and window that stays on screen across the scroll axis. */
const PAN_KEEP = 0.25;

export interface AlongAxis {
  readonly playheadX: number;
  /** Pixels for one world unit. */
  readonly scale: number;
  /** Rendered length of the score, and the window's, in px. */
  readonly rendered: number;
  readonly viewport: number;
  /** Where the playhead line stands, as a share of the window. */
  readonly offset: number;
  readonly reversed: boolean;
}

/** How far the stage is moved along the scroll axis, in px. The score never leaves its far end behind. */
export function alongAxisOffset(score: AlongAxis): number {
  const along = score.viewport * score.offset - score.playheadX * score.scale;
  if (score.reversed) return Math.min(along, 0);
  return score.rendered > score.viewport ? Math.max(along, score.viewport - score.rendered) : along;
}

/** How far the stage is moved across the scroll axis, and the pan that this allows, both in px. */
export function crossAxisOffset(rendered: number, viewport: number, pan: number) {
  const centre = (viewport - rendered) / 2;
  const keep = Math.min(rendered, viewport) * PAN_KEEP;
  const across = Math.min(Math.max(centre + (pan || 0), keep - rendered), viewport - keep);
  return { across, pan: across - centre };
}
