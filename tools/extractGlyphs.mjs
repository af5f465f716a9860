// Writes client/cues/notation/engraving/glyphs.ts: the outlines of the music symbols that notation cues draw.
// Only needed to add a symbol: name it below with its code point, then
//   npm install --no-save opentype.js @vexflow-fonts/bravura && node tools/extractGlyphs.mjs
import { readFileSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import opentype from "opentype.js";

/**
 * Each name does double duty: it looks up the symbol's box in the font's metadata, and it becomes
 * an unquoted key in the written file, so it has to be spelt as the metadata spells it. The order
 * here is the order there.
 */
const CODE_POINTS = {
  brace: 0xe000,
  bracketTop: 0xe003,
  bracketBottom: 0xe004,
  gClef: 0xe050,
  gClef8vb: 0xe052,
  gClef8va: 0xe053,
  cClef: 0xe05c,
  fClef: 0xe062,
  fClef8vb: 0xe064,
  fClef8va: 0xe065,
  unpitchedPercussionClef1: 0xe069,
  noteheadBlack: 0xe0a4,
  noteheadHalf: 0xe0a3,
  noteheadWhole: 0xe0a2,
  noteheadXBlack: 0xe0a9,
  noteheadDiamondBlack: 0xe0db,
  noteheadDiamondWhite: 0xe0dd,
  noteheadTriangleUpBlack: 0xe0be,
  noteheadSquareBlack: 0xe0b9,
  noteheadCircleX: 0xe0b3,
  accidentalFlat: 0xe260,
  accidentalNatural: 0xe261,
  accidentalSharp: 0xe262,
  accidentalDoubleSharp: 0xe263,
  accidentalDoubleFlat: 0xe264,
  accidentalQuarterToneFlatStein: 0xe280,
  accidentalThreeQuarterTonesFlatZimmermann: 0xe281,
  accidentalQuarterToneSharpStein: 0xe282,
  accidentalThreeQuarterTonesSharpStein: 0xe283,
  articAccentAbove: 0xe4a0,
  articAccentBelow: 0xe4a1,
  articStaccatoAbove: 0xe4a2,
  articStaccatoBelow: 0xe4a3,
  articTenutoAbove: 0xe4a4,
  articTenutoBelow: 0xe4a5,
  articStaccatissimoAbove: 0xe4a6,
  articStaccatissimoBelow: 0xe4a7,
  articMarcatoAbove: 0xe4ac,
  articMarcatoBelow: 0xe4ad,
  fermataAbove: 0xe4c0,
  ornamentTrill: 0xe566,
  stringsDownBow: 0xe610,
  stringsUpBow: 0xe612,
  stringsHarmonic: 0xe614,
  pluckedLeftHandPizzicato: 0xe633,
  dynamicPPPP: 0xe529,
  dynamicPPP: 0xe52a,
  dynamicPP: 0xe52b,
  dynamicPiano: 0xe520,
  dynamicMP: 0xe52c,
  dynamicMF: 0xe52d,
  dynamicPF: 0xe52e,
  dynamicForte: 0xe522,
  dynamicFF: 0xe52f,
  dynamicFFF: 0xe530,
  dynamicFFFF: 0xe531,
  dynamicFortePiano: 0xe534,
  dynamicForzando: 0xe535,
  dynamicSforzando1: 0xe536,
  dynamicSforzandoPiano: 0xe537,
  dynamicSforzandoPianissimo: 0xe538,
  dynamicSforzato: 0xe539,
  dynamicSforzatoFF: 0xe53b,
  dynamicRinforzando1: 0xe53c,
  dynamicRinforzando2: 0xe53d,
  dynamicNiente: 0xe526,
  wiggleGlissando: 0xeaaf,
  arrowheadBlackRight: 0xeb7a,
};

/**
 * The slash at the end matters: without it, the file names below would take the place of "bravura"
 * instead of standing beneath it.
 */
const fontFolder = new URL("../node_modules/@vexflow-fonts/bravura/", import.meta.url);
const file = readFileSync(new URL("bravura.otf", fontFolder));
/**
 * A Buffer may be a view into a larger block of memory, so only the font's own bytes are cut out
 * for the parser.
 */
const font = opentype.parse(file.buffer.slice(file.byteOffset, file.byteOffset + file.byteLength));
const { glyphBBoxes } = JSON.parse(readFileSync(new URL("metadata.json", fontFolder), "utf8"));
const licence = readFileSync(new URL("LICENSE.txt", fontFolder), "utf8").trim();
/**
 * An em is four staff spaces: with 1000 units to the em, a space has 250.
 */
const unitsPerSpace = font.unitsPerEm / 4;

/**
 * Small letters make SVG commands relative. A further kind of command needs its letter here and
 * its points in `outline`.
 */
const LETTERS = { M: "m", L: "l", C: "c" };

/** Outline with y pointing down, in whole font units, written with relative commands. */
function outline(glyph) {
  // Where the pen stands, in rounded units. Closing commands are left out, as they would send the
  // pen back to the contour's start, while the next "m" counts from the last end point. Filling
  // closes a contour by itself.
  let [x, y] = [0, 0];
  return glyph
    .getPath(0, 0, font.unitsPerEm)
    .commands.filter(({ type }) => type !== "Z")
    .map(({ type, x1, y1, x2, y2, x: endX, y: endY }) => {
      // Rounding comes before subtracting, so that errors don't add up: ends at 10.4, 20.8 and
      // 31.2 give steps of 10, 11 and 10, which reach 31, where rounded steps of 10.4 would reach
      // only 30.
      const points = (type === "C" ? [x1, y1, x2, y2, endX, endY] : [endX, endY]).map(Math.round);
      // All points of a curve count from where it starts, not from each other, so the pen moves
      // only afterwards.
      const steps = points.map((value, i) => value - (i % 2 ? y : x));
      [x, y] = points.slice(-2);
      // A minus sign separates numbers as well as a space does: "5 -3" becomes "5-3".
      return LETTERS[type] + steps.join(" ").replaceAll(" -", "-");
    })
    .join("");
}

const entries = Object.entries(CODE_POINTS).map(([name, codePoint]) => {
  const glyph = font.charToGlyph(String.fromCodePoint(codePoint));
  const { bBoxNE, bBoxSW } = glyphBBoxes[name];
  const box = glyph.getBoundingBox();
  // Turning y down swaps top and bottom: from -125 to 250 units, at 250 to the space, becomes a
  // top of -1 and a bottom of 0.5.
  const measured = [box.x1, -box.y2, box.x2, -box.y1].map((v) => v / unitsPerSpace);
  const named = [bBoxSW[0], -bBoxNE[1], bBoxNE[0], -bBoxSW[1]];
  // A wrong code point shows itself here, as its box differs from the one under that name. It
  // throws before anything is written, so the former file stays.
  if (measured.some((v, i) => Math.abs(v - named[i]) > 0.02)) throw new Error(`${name} is another symbol`);
  return `  ${name}: {\n    box: [${measured.map((v) => Number(v.toFixed(3))).join(", ")}],\n    path: "${outline(glyph)}",\n  },`;
});

writeFileSync(
  fileURLToPath(new URL("../client/cues/notation/engraving/glyphs.ts", import.meta.url)),
  `/*!
Outlines of music symbols, taken from the font Bravura under the licence below.
Written by tools/extractGlyphs.mjs.

${licence}
*/

/** Font units in one staff space, the distance between two staff lines. */
export const UNITS_PER_SPACE = ${unitsPerSpace};

export interface Glyph {
  /** Left, top, right and bottom in staff spaces from the glyph's origin, y pointing down. */
  readonly box: readonly [number, number, number, number];
  /** Outline in font units from the glyph's origin, y pointing down. */
  readonly path: string;
}

export type GlyphName = keyof typeof outlines;

const outlines = {
${entries.join("\n")}
} as const satisfies Record<string, Glyph>;

export const GLYPHS: Readonly<Record<GlyphName, Glyph>> = outlines;
`,
);
