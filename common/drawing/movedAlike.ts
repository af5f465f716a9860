import type { Drawing, DrawnElement } from "./drawing.ts";
import { type Matrix, multiply, readTransform } from "./transform.ts";

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** How far the shapes of a drawing have gone from one save to the next, all together. */
export interface Move {
  /** In the drawing's own coordinates. */
  readonly drawn: Point;
  /** World units, from the drawing's upper left corner: a page can also have grown there without any other number. */
  readonly world: Point;
  /** The drawing is higher than wide. */
  readonly isTall: boolean;
}

/** The share of shapes that go together: a frame may stay as the page grows, and some may have been moved besides. */
const MOST = 0.75;
/** The same, where the page has not changed and most shapes may have been moved for their own sake. */
const ALL = 0.95;
/** Fewer say nothing of the rest then. */
const FEW = 3;
/** Of the drawing's length: programs round what they write. */
const SAME = 1e-4;

/** Null where the shapes have stayed, have gone different ways, or are of another size by now. */
export function findMove(before: Drawing, now: Drawing): Move | null {
  const [former, saved] = [readPage(before), readPage(now)];
  if (!former || !saved || Math.abs(saved.unit / former.unit - 1) > SAME) return null;
  const places = placesIn(now);
  const ways = [...placesIn(before)].flatMap(([name, from]) => {
    const to = places.get(name);
    return to ? { x: to.x - from.x, y: to.y - from.y } : [];
  });
  const drawn = { x: median(ways.map(({ x }) => x)), y: median(ways.map(({ y }) => y)) };
  const near = SAME * Math.max(saved.width, saved.height);
  const isAlike = (way: Point) => Math.abs(way.x - drawn.x) <= near && Math.abs(way.y - drawn.y) <= near;
  const isPageSame = (["x", "y", "width", "height"] as const).every((side) => former[side] === saved[side]);
  const share = ways.filter(isAlike).length / ways.length;
  const isTogether = isPageSame ? share >= ALL && ways.length >= FEW : share >= MOST;
  if (!isTogether) return null;
  const world = {
    x: (drawn.x - saved.x + former.x) * saved.unit,
    y: (drawn.y - saved.y + former.y) * saved.unit,
  };
  const hasMoved = [drawn, world].some(({ x, y }) => Math.max(Math.abs(x), Math.abs(y)) > near);
  return hasMoved ? { drawn, world, isTall: saved.height > saved.width } : null;
}

interface Page extends Point {
  readonly width: number;
  readonly height: number;
  /** World units for one of the drawing's. */
  readonly unit: number;
}

function readPage({ root: { attributes } }: Drawing): Page | null {
  const length = (name: string) =>
    Number.parseFloat(attributes[name]?.includes("%") ? "" : (attributes[name] ?? ""));
  const [x = 0, y = 0, width = length("width"), height = length("height")] =
    attributes["viewBox"]
      ?.trim()
      .split(/[\s,]+/)
      .map(Number) ?? [];
  const unit = (length("width") || width) / width;
  return width > 0 && height > 0 && Number.isFinite(unit) ? { x, y, width, height, unit } : null;
}

/** Where shapes begin, by their ids; those without are counted by kind, and only known while none comes or goes. */
function placesIn({ elements }: Drawing): Map<string, Point> {
  const places = new Map<string, Point>();
  const counts = new Map<string, number>();
  const around: { readonly end: number; readonly matrix: Matrix; readonly isUnseen: boolean }[] = [];
  for (const element of elements) {
    const { name, attributes, start, end } = element;
    while ((around.at(-1)?.end ?? end) <= start) around.pop();
    const parent = around.at(-1);
    const isUnseen = parent?.isUnseen || UNSEEN.test(name) || "data-extent-for" in attributes;
    const own = readTransform(attributes["transform"] ?? "");
    const matrix = parent ? multiply(parent.matrix, own) : own;
    around.push({ end, matrix, isUnseen });
    const point = isUnseen ? null : beginningOf(element);
    if (!point) continue;
    const count = counts.get(name) ?? 0;
    if (!attributes["id"]) counts.set(name, count + 1);
    const [a, b, c, d, e, f] = matrix;
    const place = { x: a * point.x + c * point.y + e, y: b * point.x + d * point.y + f };
    places.set(attributes["id"] || `${name} ${count}`, place);
  }
  return places;
}

const UNSEEN = /^(?:svg:)?(?:defs|clipPath|mask|marker|pattern|symbol|linearGradient|radialGradient)$/;

/** The first point that a shape names in its own coordinates; null for what holds others or is none. */
export function beginningOf({ name, attributes }: Pick<DrawnElement, "name" | "attributes">): Point | null {
  if (/^(?:svg:)?(?:g|svg|a|tspan|title|desc|style|metadata)$/.test(name)) return null;
  const line = attributes["d"] ?? attributes["points"];
  if (line !== undefined) {
    const [x, y] = numbersIn(line);
    return x === undefined || y === undefined ? null : { x, y };
  }
  const read = (...names: readonly string[]) => {
    const written = names.find((each) => each in attributes);
    return (written && numbersIn(attributes[written] ?? "")[0]) || 0;
  };
  const isShape = /^(?:svg:)?(?:rect|circle|ellipse|line|text|image|use)$/.test(name);
  return isShape ? { x: read("x", "cx", "x1"), y: read("y", "cy", "y1") } : null;
}

const numbersIn = (text: string): number[] =>
  Array.from(text.slice(0, 200).matchAll(/[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi), ([number]) =>
    Number(number),
  );

function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;
}
