import { escapeValue } from "../../../../common/drawing/drawing.ts";
import { quoteCueValue } from "../../../parser/quoteCueValue.ts";
import { FADER_SHAPES, type FaderShape } from "./faderShapes.ts";

export interface NewFader {
  readonly shape: FaderShape;
  readonly name: string;
  /** Faders of one group are kept and recalled together; empty for one on its own. */
  readonly group: string;
  /** Where its middle stands and how far it reaches from there, in units of the drawing. */
  readonly x: number;
  readonly y: number;
  readonly radius: number;
}

/** The line, and the knob that performers move along it, in one group so that it can be taken away again. */
export function faderMarkup({ shape, name, group, x, y, radius }: NewFader): string {
  const line = `${name}-line`;
  const member = group ? `, group:${quoteCueValue(group)}` : "";
  const cue = `o2p(path:${quoteCueValue(line)}, uid:${quoteCueValue(name)}, trig:touch${member})`;
  // Three digits of any drawing's unit: it may count in metres.
  const size = (share: number) => Number((radius * share).toPrecision(3));
  const r = size(1);
  const place = `translate(${Number(x.toPrecision(7))} ${Number(y.toPrecision(7))})`;
  return [
    `<g id="${escapeValue(faderId(name))}" transform="${place}">`,
    `<path id="${escapeValue(line)}" d="${FADER_SHAPES[shape].draw(r)}" fill="none" stroke="#55626d" stroke-width="${size(0.05)}" stroke-linecap="round"/>`,
    `<circle id="${escapeValue(name)}" r="${size(0.2)}" fill="#2f5d7c" data-velmora="${escapeValue(cue)}"/>`,
    "</g>",
  ].join("\n");
}

export function faderId(name: string): string {
  return `${name}-fader`;
}
