import { randomSuffix } from "../../../common/randomSuffix.ts";
import { keepKeyframesApart } from "./ownKeyframes.ts";
import { type Reference, referencesIn } from "./references.ts";

/**
 * Drawing programs number the gradients, clip paths and clones of every file alike. Before a drawing, or a part
 * of one, joins the document, what it refers to by an id that is taken there gets another, and the references with
 * it. All other ids stay, since cues, scripts and people know their elements by them.
 */
export function keepReferencesApart(part: Element): void {
  keepKeyframesApart(part);
  const references = referencesIn(part);
  const referredTo = new Set(references.flatMap(({ ids }) => ids));
  if (referredTo.size === 0) return;
  const taken = [part, ...part.querySelectorAll("[id]")].filter(
    // Asked of few: the browser searches the whole document for an id that it holds twice.
    ({ id }) => referredTo.has(id) && document.getElementById(id),
  );
  if (taken.length === 0) return;
  const cues = Array.from(part.querySelectorAll('[data-velmora], [id*="("]'), cueTextOf).join(" ");
  const named = new Set(cues.split(/[^\p{L}\p{N}_-]+/u));
  giveNewIds(
    taken.filter((element) => !cueTextOf(element) && !named.has(element.id)),
    references,
  );
}

/** Gives the elements ids that nothing else has, and renames them where they are referred to. */
export function giveNewIds(elements: readonly Element[], references: readonly Reference[]): void {
  if (elements.length === 0) return;
  const suffix = `__${randomSuffix()}`;
  const newIds = new Map<string, string>();
  for (const element of elements) {
    const id = element.id.replaceAll(/[^\w-]/g, "_") + suffix;
    newIds.set(element.id, id);
    element.id = id;
  }
  for (const reference of references) reference.rename(newIds);
}

/** An element's cues stand in an attribute or, in older scores, in its id. */
function cueTextOf(element: Element): string {
  return element.getAttribute("data-velmora") ?? (element.id.includes("(") ? element.id : "");
}
