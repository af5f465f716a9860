import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { type Hsl, readColour } from "./hsl.ts";

const PROBE = "#010203";
let canvas: CanvasRenderingContext2D | null | undefined;
/** What the browser makes of a colour's name, or null when it is none. */
const known = new Map<string, string | null>();

/** The colour of a cue's value: a name, `#abc`, `rgb(…)`, `hsl(…)` or whatever browsers know; null for no colour. */
export function parseColorToHSL(value: CueValue | undefined): Hsl | null {
  const isCall = isNode(value, "funcCall") && (value.name === "rgb" || value.name === "hsl");
  const text = isCall ? `${value.name}(${value.args.join(",")})` : typeof value === "string" ? value : "";
  const hex = readColour(text) ? null : cssColorToHex(text.trim().toLowerCase());
  return readColour(hex ?? text);
}

function cssColorToHex(text: string): string | null {
  const before = known.get(text);
  if (before !== undefined) return before;
  canvas ??= document.createElement("canvas").getContext("2d");
  let hex: string | null = null;
  if (canvas) {
    // It keeps the colour before for a text that is none.
    canvas.fillStyle = PROBE;
    canvas.fillStyle = text;
    const read = String(canvas.fillStyle);
    // Only an opaque colour is read back in this form.
    if (/^#[\da-f]{6}$/i.test(read) && read !== PROBE) hex = read;
  }
  known.set(text, hex);
  return hex;
}
