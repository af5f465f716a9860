/** A colour by hue in degrees, and saturation and lightness in percent. */
export interface Hsl {
  readonly h: number;
  readonly s: number;
  readonly l: number;
}

/** Stands for a colour that cannot be read. */
export const UNKNOWN: Hsl = { h: 0, s: 50, l: 50 };

/** Clear colours of a score, some of them brighter than what browsers call so. */
const NAMED: ReadonlyMap<string, Hsl> = new Map(
  Object.entries({
    red: [0, 100, 50],
    orange: [30, 100, 50],
    yellow: [60, 100, 50],
    green: [120, 100, 50],
    cyan: [180, 100, 50],
    blue: [240, 100, 50],
    purple: [270, 100, 50],
    magenta: [300, 100, 50],
    pink: [330, 100, 75],
    white: [0, 0, 100],
    black: [0, 0, 0],
    gray: [0, 0, 50],
    grey: [0, 0, 50],
  }).map(([name, [h = 0, s = 0, l = 0]]) => [name, { h, s, l }]),
);

const NUMBER = String.raw`\s*(\d*\.?\d+)\s*`;
const HSL = new RegExp(`^hsl\\(${NUMBER},${NUMBER}%?\\s*,${NUMBER}%?\\s*\\)$`);
const RGB = new RegExp(`^rgb\\(${NUMBER},${NUMBER},${NUMBER}\\)$`);

/** Reads `hsl(…)`, `rgb(…)`, `#abc`, `#aabbcc` and the names above; null for anything else. */
export function readColour(written: string): Hsl | null {
  const text = written.trim().toLowerCase();
  const named = NAMED.get(text);
  if (named) return named;
  const [, hue, s, l] = HSL.exec(text) ?? [];
  if (hue !== undefined) return { h: Number(hue) % 360, s: Number(s), l: Number(l) };
  const channels = RGB.exec(text)?.slice(1).map(Number) ?? channelsOf(text);
  return channels && rgbToHSL(channels[0]!, channels[1]!, channels[2]!);
}

function channelsOf(text: string): readonly number[] | null {
  if (!/^#(?:[\da-f]{3}){1,2}$/.test(text)) return null;
  const digits = text.length === 4 ? text.replace(/[\da-f]/g, "$&$&") : text;
  return [1, 3, 5].map((at) => Number.parseInt(digits.slice(at, at + 2), 16));
}

/** Channels are 0 to 255. */
function rgbToHSL(red: number, green: number, blue: number): Hsl {
  const [r, g, b] = [red / 255, green / 255, blue / 255];
  const max = Math.max(r, g, b);
  const min = Math.min(r, g, b);
  const l = (max + min) / 2;
  const d = max - min;
  if (d === 0) return { h: 0, s: 0, l: l * 100 };
  const s = d / (l > 0.5 ? 2 - max - min : max + min);
  const sixth = max === r ? (g - b) / d + (g < b ? 6 : 0) : max === g ? (b - r) / d + 2 : (r - g) / d + 4;
  return { h: sixth * 60, s: s * 100, l: l * 100 };
}

/** The hue goes the shorter way round; half the circle keeps the direction in which it is written. */
export function interpolateHSL(from: Hsl, to: Hsl, share: number): Hsl {
  const between = (start: number, end: number) => start + (end - start) * share;
  const turn = to.h - from.h;
  const shorter = turn > 180 ? turn - 360 : turn < -180 ? turn + 360 : turn;
  return { h: (from.h + shorter * share + 360) % 360, s: between(from.s, to.s), l: between(from.l, to.l) };
}

export function hslToCSS({ h, s, l }: Hsl): string {
  return `hsl(${h.toFixed(1)}, ${s.toFixed(1)}%, ${l.toFixed(1)}%)`;
}
