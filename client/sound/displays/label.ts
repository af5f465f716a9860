import { svgElement } from "../../ui/svgElement.ts";
import type { Box } from "./plate.ts";

/** Text of which parts can stand out: those are given as `marked`. */
export type LabelText = string | readonly (string | { readonly marked: string })[];

export interface Label {
  /** One line in bold, cut where there is no more room. */
  readonly header: string;
  /** Takes as many lines as it needs. */
  readonly details: LabelText;
}

const SIZE = 12;
const LINE = 1.2 * SIZE;
/** Letters of these fonts are all as wide as this, or a little less. */
const LETTER = 0.605 * SIZE;
const FONT = `${SIZE}px ui-monospace, SFMono-Regular, Menlo, Consolas, "DejaVu Sans Mono", monospace`;
const INSET = 2;
/** What shines through the slip of paper on which a line stands: the drawing beneath may have any colour. */
const SLIP_OPACITY = 0.75;

interface Run {
  readonly text: string;
  readonly isMarked: boolean;
}

export interface DrawnLabel {
  readonly lines: readonly SVGGElement[];
  readonly height: number;
}

/**
 * Letters of a fixed width, set as lines of the drawing: so nothing has to be laid out to know how high they are,
 * and every browser moves them with the score.
 */
export function drawLabel({ header, details }: Label, { x, y, width }: Box): DrawnLabel {
  const room = Math.max(1, Math.floor((width - INSET) / LETTER));
  const lines = breakLines(details, room).map((runs) => ({ runs, weight: "normal", opacity: 0.85 }));
  if (header) {
    const text = header.length > room ? `${header.slice(0, room - 1)}…` : header;
    lines.unshift({ runs: [{ text, isMarked: false }], weight: "bold", opacity: 0.95 });
  }
  return {
    height: lines.length * LINE,
    lines: lines.map(({ runs, weight, opacity }, index) => {
      const letters = runs
        .map(({ text }) => text)
        .join("")
        .trimEnd().length;
      const top = y + index * LINE;
      const slip = `M${x} ${top}h${letters * LETTER + 2 * INSET}v${LINE}H${x}z`;
      const style = `font: ${weight} ${FONT}; fill: var(--ink); fill-opacity: ${opacity}; white-space: pre`;
      return svgElement(
        "g",
        {},
        svgElement("path", { d: slip, style: `fill: var(--slip); fill-opacity: ${SLIP_OPACITY}` }),
        svgElement("text", { x: x + INSET, y: top + 0.8 * LINE, style }, ...runs.map(drawRun)),
      );
    }),
  };
}

function drawRun({ text, isMarked }: Run): Node {
  if (!isMarked) return new Text(text);
  return svgElement("tspan", { style: "font-weight: bold; fill: var(--marked)" }, new Text(text));
}

/** Lines end at blanks; only what is longer than a line, such as the name of a file, is cut. */
export function breakLines(text: LabelText, room: number): Run[][] {
  const lines: Run[][] = [];
  let left = 0;
  for (const part of typeof text === "string" ? [text] : text) {
    const isMarked = typeof part !== "string";
    for (const word of (isMarked ? part.marked : part).split(/(?<= )/)) {
      let rest = word;
      while (rest) {
        if (left <= 0 || (rest.trimEnd().length > left && left < room)) {
          lines.push([]);
          left = room;
        }
        const piece = rest.trimEnd().length <= left ? rest : rest.slice(0, left);
        lines.at(-1)!.push({ text: piece, isMarked });
        left -= piece.length;
        rest = rest.slice(piece.length);
      }
    }
  }
  return lines;
}
