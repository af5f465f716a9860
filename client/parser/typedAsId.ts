import { CUE_KINDS } from "./kinds/cueKinds.ts";
import { TYPE_BY_WORD } from "./kinds/cueWords.ts";
import { nameIn } from "./kinds/parameter.ts";

/**
 * Of what somebody types as an id, Inkscape keeps letters, digits and `.-:`, and puts `_` for all else: a cue becomes
 * `osc_addr:bell_`. A second layer of a name is called so in Illustrator, too, but with a number alone: `text_2_`.
 */
const TYPED = /^([a-z]\w*?)_(?!\d+_$)(.+)_$/i;
/** Whatever the `_` in a value stood for, is lost. */
const PLAIN_PARAMETER = /^([a-z]\w*):([a-z\d.-]+)$/i;

/** The cue that was typed, where only one can be meant; else empty. */
export function cueTypedAsId(id: string): string {
  const { word = "", type, inside = "" } = partsOf(id) ?? {};
  if (!type) return "";
  const { parameters, takesOthers } = CUE_KINDS[type];
  const written = inside.split(/_+(?=[a-z][a-z\d]*:)/i);
  const isPlain = written.every((each) => {
    const [, name] = PLAIN_PARAMETER.exec(each) ?? [];
    return name !== undefined && (takesOthers || nameIn(parameters, name));
  });
  return isPlain ? `${word}(${written.join(", ")})` : "";
}

/** `reuse(menu)`, `use(menu)@self` and `use(path:waves, index:2)`; a second layer called "use" is none of them. */
const TYPED_BLOCK = /^(reuse|use)_(?!\d+_$)([a-z\d].*?)_(_self)?$/i;

/** The block that was typed there, to be drawn or to be shown; else empty. */
export function blockTypedAsId(id: string): string {
  const [, word, inside, self] = TYPED_BLOCK.exec(id) ?? [];
  if (!word || !inside) return "";
  const [path = "", index] = inside.split(/_+index:/);
  const written = index === undefined ? path : `${path}, index:${choiceTypedAsId(index)}`;
  return `${word}(${written})${self ? "@self" : ""}`;
}

/** `rand(0, 5)` of `rand_0__5_`; a plain number stays. */
function choiceTypedAsId(index: string): string {
  const [, word, values = ""] = /^([a-z]+)_(.+)_$/i.exec(index) ?? [];
  return word ? `${word}(${values.replaceAll(/_+/g, ", ")})` : index;
}

/** Somebody has typed a cue there, but which one? */
export function isTypedInDoubt(id: string): boolean {
  return partsOf(id) !== null && cueTypedAsId(id) === "";
}

function partsOf(id: string) {
  const [, word = "", inside = ""] = id.endsWith("_") ? (TYPED.exec(id) ?? []) : [];
  const type = TYPE_BY_WORD.get(word);
  return type || word === "propagate" ? { word, type, inside } : null;
}
