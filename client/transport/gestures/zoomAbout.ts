/** The drawing and its window across the scroll axis, in px; `edge` is where the drawing begins in the window. */
export interface AcrossAxis {
  readonly window: number;
  readonly drawing: number;
  readonly edge: number;
}

/** The share of the drawing, from 0 to 1, that lies at a place of the window. */
export function shareAt({ drawing, edge }: AcrossAxis, place: number): number {
  return drawing > 0 ? (place - edge) / drawing : 0.5;
}

/** The pan that puts a share of a drawing of this size at a place of the window; 0 is centred. */
export function panTo(share: number, place: number, drawing: number, window: number): number {
  return place - share * drawing + (drawing - window) / 2;
}
