import { arcCurves } from "./arcCurves.ts";
import type { Curve, Piece, Point } from "./piece.ts";

interface Command {
  /** In upper case. */
  readonly letter: string;
  readonly isRelative: boolean;
  readonly numbers: readonly number[];
}

/** Reads path data. What cannot be read ends the path, as it does on the screen. */
export function readPathData(text: string): readonly Piece[] {
  const pieces: Piece[] = [];
  let at: Point = { x: 0, y: 0 };
  let start = at;
  /** The second handle of the curve before, which a smooth one mirrors, and the letters that go on from it. */
  let handle: { readonly point: Point; readonly for: string } | null = null;

  const lineTo = (to: Point) => {
    pieces.push({ from: at, handles: null, to });
    at = to;
  };
  const curveTo = ([first, second, to]: Curve) => {
    pieces.push({ from: at, handles: [first, second], to });
    at = to;
  };

  for (const { letter, isRelative, numbers } of readCommands(text)) {
    const origin = isRelative ? at : { x: 0, y: 0 };
    const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0] = numbers;
    const point = (x: number, y: number): Point => ({ x: origin.x + x, y: origin.y + y });
    const mirrored: Point =
      handle?.for === letter ? { x: 2 * at.x - handle.point.x, y: 2 * at.y - handle.point.y } : at;
    handle = null;
    if (letter === "M") start = at = point(a, b);
    else if (letter === "Z") {
      if (at.x !== start.x || at.y !== start.y) lineTo(start);
    } else if (letter === "L") lineTo(point(a, b));
    else if (letter === "H") lineTo({ x: origin.x + a, y: at.y });
    else if (letter === "V") lineTo({ x: at.x, y: origin.y + a });
    else if (letter === "C" || letter === "S") {
      const curve: Curve =
        letter === "C" ? [point(a, b), point(c, d), point(e, f)] : [mirrored, point(a, b), point(c, d)];
      curveTo(curve);
      handle = { point: curve[1], for: "S" };
    } else if (letter === "Q" || letter === "T") {
      const [bend, to] = letter === "Q" ? [point(a, b), point(c, d)] : [mirrored, point(a, b)];
      curveTo([towards(at, bend), towards(to, bend), to]);
      handle = { point: bend, for: "T" };
    } else {
      const to = point(f, g);
      const curves = arcCurves(at, to, { rx: a, ry: b, turn: c, isLarge: d === 1, isClockwise: e === 1 });
      if (curves.length === 0) lineTo(to);
      for (const curve of curves) curveTo(curve);
    }
  }
  return pieces;
}

/** A curve with one handle is one with two, each at two thirds of the way there. */
function towards(from: Point, bend: Point): Point {
  return { x: from.x + ((bend.x - from.x) * 2) / 3, y: from.y + ((bend.y - from.y) * 2) / 3 };
}

const COUNTS: Readonly<Record<string, number>> = {
  M: 2,
  L: 2,
  H: 1,
  V: 1,
  C: 6,
  S: 4,
  Q: 4,
  T: 2,
  A: 7,
  Z: 0,
};
const LETTER = /\s*([a-z])/iy;
const NUMBER = /[\s,]*([-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?)/iy;
/** The two flags of an arc are one digit each, and may stand close to what follows. */
const FLAG = /[\s,]*([01])/y;

function* readCommands(text: string): Generator<Command> {
  let place = 0;
  const read = (kind: RegExp): string | undefined => {
    kind.lastIndex = place;
    const found = kind.exec(text);
    if (found) place = kind.lastIndex;
    return found?.[1];
  };
  let isFirst = true;
  for (let written = read(LETTER); written; written = read(LETTER)) {
    let letter = written.toUpperCase();
    const count = COUNTS[letter];
    if (count === undefined || (isFirst && letter !== "M")) return;
    isFirst = false;
    // More numbers without a letter repeat the last command; after a move they are lines.
    for (let round = 0; round === 0 || count > 0; round++) {
      const numbers: number[] = [];
      while (numbers.length < count) {
        const isFlag = letter === "A" && (numbers.length === 3 || numbers.length === 4);
        const number = read(isFlag ? FLAG : NUMBER);
        if (number === undefined) break;
        numbers.push(Number(number));
      }
      if (numbers.length < count) {
        if (round === 0 || numbers.length > 0) return;
        break;
      }
      yield { letter, isRelative: written !== written.toUpperCase(), numbers };
      if (letter === "M") letter = "L";
    }
  }
}
