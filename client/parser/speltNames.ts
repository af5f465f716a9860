import { NAMES_BESIDE_ID } from "../../common/drawing/namesBesideId.ts";
import { isCueId } from "./kinds/cueWords.ts";

/**
 * Composers also write cues where their drawing program asks for a name. Most programs make the name the id. Others keep
 * it beside an id of their own, or spell what may not stand in one.
 */
const NAMES = ["id", ...NAMES_BESIDE_ID] as const;

/** A code of Illustrator's, the number that it gives to a second layer of the same name, or a blank. */
const SPELT = /_x([\dA-F]{2,4})_|_\d+_$|_/g;

/** An id as its composer has written it: Illustrator makes `my_x5F_line__x28_1_x29_` of "my_line (1)". */
export function plainId(id: string): string {
  // Few have any, and large drawings have many ids.
  if (!id.endsWith("_") && !id.includes("_x")) return id;
  const isSpelt = /_x[\dA-F]{2,4}_/.test(id);
  return id.replaceAll(SPELT, (sign, code) => {
    if (code) return String.fromCharCode(Number.parseInt(code, 16));
    if (sign !== "_") return "";
    return isSpelt ? " " : sign;
  });
}

/** The first of an element's names that has a meaning for the score; empty when none has. */
export function nameThat(
  means: (name: string) => boolean,
  attribute: (name: string) => string | null | undefined,
): string {
  for (const name of NAMES) {
    const written = attribute(name);
    if (!written) continue;
    if (means(written)) return written;
    const plain = plainId(written);
    if (plain !== written && means(plain)) return plain;
  }
  return "";
}

/** The cue text that stands in an element's name. */
export function cueInName(attribute: (name: string) => string | null | undefined): string {
  return nameThat(isCueId, attribute);
}

/** All of its cue text, be it in the attribute for cues or in its name. */
export function cueTextIn(attribute: (name: string) => string | null | undefined): string {
  return attribute("data-velmora") ?? cueInName(attribute);
}

/** `reuse(menu)` draws a block, `use(menu)` shows it. */
export function isBlockName(name: string): boolean {
  return /^(?:re)?use\s*\(/.test(name);
}
