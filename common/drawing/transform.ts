/** The six numbers of `matrix(a b c d e f)`. */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

const STRAIGHT: Matrix = [1, 0, 0, 1, 0, 0];

/** First `inner` happens, then `outer`. */
export function multiply([a, b, c, d, e, f]: Matrix, inner: Matrix): Matrix {
  const [p, q, r, s, t, u] = inner;
  return [a * p + c * q, b * p + d * q, a * r + c * s, b * r + d * s, a * t + c * u + e, b * t + d * u + f];
}

/** What the attribute `transform` says, for code that has no browser to ask. */
export function readTransform(text: string): Matrix {
  let matrix = STRAIGHT;
  for (const [, kind = "", values = ""] of text.matchAll(/(\w+)\s*\(([^)]*)\)/g))
    matrix = multiply(
      matrix,
      matrixOf(
        kind,
        values
          .trim()
          .split(/[\s,]+/)
          .map(Number),
      ),
    );
  return matrix;
}

function matrixOf(kind: string, [first = 0, second, third = 0, ...others]: readonly number[]): Matrix {
  const turn = (first * Math.PI) / 180;
  switch (kind) {
    case "translate":
      return [1, 0, 0, 1, first, second ?? 0];
    case "scale":
      return [first, 0, 0, second ?? first, 0, 0];
    case "skewX":
      return [1, 0, Math.tan(turn), 1, 0, 0];
    case "skewY":
      return [1, Math.tan(turn), 0, 1, 0, 0];
    case "rotate": {
      const [x, y] = [second ?? 0, third];
      const turned: Matrix = [Math.cos(turn), Math.sin(turn), -Math.sin(turn), Math.cos(turn), 0, 0];
      return multiply(multiply([1, 0, 0, 1, x, y], turned), [1, 0, 0, 1, -x, -y]);
    }
    case "matrix": {
      const [d = 1, e = 0, f = 0] = others;
      return [first, second ?? 0, third, d, e, f];
    }
    default:
      return STRAIGHT;
  }
}
