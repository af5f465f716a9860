/*
 * Lookup tables from the names that notation data uses to the glyphs drawn for them. `readStave`
 * takes a note's head from `NOTEHEADS`, with the filled head for a name it lacks. For
 * articulations it walks the table rather than the request, so the order of entries decides the
 * order of marks, a name given twice counts once and an unknown one is dropped.
 */
import type { GlyphName } from "./glyphs.ts";

/** Noteheads by the style name that saved edits and OSC messages use. */
export const NOTEHEADS: ReadonlyMap<string, GlyphName> = new Map([
  ["filled", "noteheadBlack"],
  ["open", "noteheadHalf"],
  ["whole", "noteheadWhole"],
  ["x", "noteheadXBlack"],
  ["circle-x", "noteheadCircleX"],
  ["diamond", "noteheadDiamondBlack"],
  ["diamond-open", "noteheadDiamondWhite"],
  ["triangle", "noteheadTriangleUpBlack"],
  ["square", "noteheadSquareBlack"],
]);

export interface Articulation {
  readonly above: GlyphName;
  readonly below: GlyphName;
  /** "close" sits in the space next to the head, "outside" off the staff, "top" always above it. */
  readonly place: "close" | "outside" | "top";
}

/**
 * Both sides get the same glyph, so code that picks one by side still finds a name for a mark that
 * stays above the head.
 */
const onTop = (glyph: GlyphName): Articulation => ({ above: glyph, below: glyph, place: "top" });

/** In the order in which they stack, from the notehead outwards. */
export const ARTICULATIONS: ReadonlyMap<string, Articulation> = new Map([
  ["staccato", { above: "articStaccatoAbove", below: "articStaccatoBelow", place: "close" }],
  ["tenuto", { above: "articTenutoAbove", below: "articTenutoBelow", place: "close" }],
  ["staccatissimo", { above: "articStaccatissimoAbove", below: "articStaccatissimoBelow", place: "outside" }],
  ["accent", { above: "articAccentAbove", below: "articAccentBelow", place: "outside" }],
  ["marcato", onTop("articMarcatoAbove")],
  ["harmonic", onTop("stringsHarmonic")],
  ["pizzicato", onTop("pluckedLeftHandPizzicato")],
  ["down-bow", onTop("stringsDownBow")],
  ["up-bow", onTop("stringsUpBow")],
  ["trill", onTop("ornamentTrill")],
  ["fermata", onTop("fermataAbove")],
]);

/**
 * Keys match only in full and in lower case. `readStave` passes a note's dynamic on without
 * checking it here, so a lookup may find nothing.
 */
export const DYNAMICS: ReadonlyMap<string, GlyphName> = new Map([
  ["pppp", "dynamicPPPP"],
  ["ppp", "dynamicPPP"],
  ["pp", "dynamicPP"],
  ["p", "dynamicPiano"],
  ["mp", "dynamicMP"],
  ["mf", "dynamicMF"],
  ["pf", "dynamicPF"],
  ["f", "dynamicForte"],
  ["ff", "dynamicFF"],
  ["fff", "dynamicFFF"],
  ["ffff", "dynamicFFFF"],
  ["fp", "dynamicFortePiano"],
  ["fz", "dynamicForzando"],
  ["sf", "dynamicSforzando1"],
  ["sfp", "dynamicSforzandoPiano"],
  ["sfpp", "dynamicSforzandoPianissimo"],
  ["sfz", "dynamicSforzato"],
  ["sffz", "dynamicSforzatoFF"],
  ["rf", "dynamicRinforzando1"],
  ["rfz", "dynamicRinforzando2"],
  ["n", "dynamicNiente"],
]);
