/** Lets zoom, pan and the playhead's offset have the score placed anew, which is the transport's work. */
export interface ScorePlacer {
  readonly place: () => void;
  /** The drawing is shown at another size: it is measured again. */
  readonly forgetSize: () => void;
}

let placer: ScorePlacer | null = null;

export function setScorePlacer(next: ScorePlacer): void {
  placer = next;
}

export function placeScore({ resized = false } = {}): void {
  if (resized) placer?.forgetSize();
  placer?.place();
}
