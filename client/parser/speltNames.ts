import { NAMES_BESIDE_ID } from "../../common/drawing/namesBesideId.ts";
import { isCueId } from "./kinds/cueWords.ts";
import { blockTypedAsId, cueTypedAsId } from "./typedAsId.ts";

/**
 * Composers also write cues where their drawing program asks for a name. Most programs make the name the id. Others keep
 * it beside an id of their own, or spell what may not stand in one.
 */
const NAMES = ["id", "inkscape:label", ...NAMES_BESIDE_ID] as const;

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

type Attributes = (name: string) => string | null | undefined;

/** The first of an element's names that has a meaning for the score; empty when none has. */
export function nameThat(means: (name: string, isTitle: boolean) => boolean, attribute: Attributes): string {
  for (const name of NAMES) {
    const written = attribute(name);
    if (!written) continue;
    const isTitle = name === "inkscape:label" && TITLE.test(written);
    const spellings = [
      written,
      plainId(written),
      name === "id" ? cueTypedAsId(written) || blockTypedAsId(written) : "",
    ];
    const meant = spellings.find((each) => each && means(each, isTitle));
    if (meant) return meant;
  }
  return "";
}

/** "Text (old)" is what people call a layer, though "text" is a cue. */
const TITLE = /^\w+\s+\([^:]*$/;

/** The cue text that stands in an element's name. */
export function cueInName(attribute: Attributes): string {
  return nameThat((name, isTitle) => !isTitle && isCueId(name), attribute);
}

/** All of its cue text, be it in the attribute for cues or in its name. */
export function cueTextIn(attribute: Attributes): string {
  return attribute("data-velmora") ?? cueInName(attribute);
}

/** `reuse(menu)` draws a block, `use(menu)` shows it. */
export function isBlockName(name: string, isTitle = false): boolean {
  return !isTitle && /^(?:re)?use\s*\(/.test(name);
}
