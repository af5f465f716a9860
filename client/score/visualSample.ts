import { within01 } from "../../common/within01.ts";
/** What an element looks like at one moment, as values from 0 to 1 that a sound can follow. */
export interface VisualSample {
  /** Centre within the frame of reference; `y` is 1 at its top. */
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly area: number;
  readonly aspect: number;
  readonly size: number;
  readonly scale: number;
  readonly rotation: number;
  readonly opacity: number;
  readonly fill: number;
}

/** A box on screen, in px. */
export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export interface Look {
  readonly box: Box;
  /** The element's own `transform` attribute. */
  readonly transform: string;
  readonly opacity: number;
  readonly fill: string;
}

export function sampleLook({ box, transform, opacity, fill }: Look, frame: Box): VisualSample {
  const widthShare = within01(box.width / frame.width);
  const heightShare = within01(box.height / frame.height);
  const width = Math.sqrt(widthShare);
  const height = Math.sqrt(heightShare);
  const ratio = box.width / box.height;
  return {
    x: within01((box.left + box.width / 2 - frame.left) / frame.width),
    y: within01(1 - (box.top + box.height / 2 - frame.top) / frame.height),
    width,
    height,
    area: (widthShare * heightShare) ** 0.25,
    aspect: box.height === 0 ? 0.5 : within01(ratio / (ratio + 1)),
    size: Math.max(width, height),
    scale: within01(Math.abs(numberAfter("scale(", transform) ?? 1)),
    rotation: ((((numberAfter("rotate(", transform) ?? 0) % 360) + 360) % 360) / 360,
    opacity: Number.isFinite(opacity) ? within01(opacity) : 1,
    fill: fill === "" || fill === "none" ? 0 : hash(fill),
  };
}

function numberAfter(word: string, text: string): number | undefined {
  const at = text.indexOf(word);
  const number = at < 0 ? Number.NaN : Number.parseFloat(text.slice(at + word.length));
  return Number.isNaN(number) ? undefined : number;
}

/** Gives the same value for the same colour, and mostly another one for another. */
function hash(text: string): number {
  let sum = 0;
  for (let index = 0; index < text.length; index++) sum = (sum * 31 + text.charCodeAt(index)) | 0;
  return Math.abs(sum % 1000) / 1000;
}
