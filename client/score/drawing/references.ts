import { applyChanges } from "../../../common/drawing/drawing.ts";
import { idsInAttribute, idsInRules, idsInStyles, renameIds } from "../../../common/drawing/idsInMarkup.ts";

/** A text in a drawing that refers to elements by their ids: a fill, a clone's original, an animation's start. */
export interface Reference {
  readonly ids: readonly string[];
  rename(newIds: ReadonlyMap<string, string>): void;
}

/** Where drawing programs write "url(#…)". To read every attribute of a large score takes longer than to parse it. */
const PAINTED = [
  "fill",
  "stroke",
  "clip-path",
  "mask",
  "filter",
  "marker",
  "marker-start",
  "marker-mid",
  "marker-end",
  "style",
  "from",
  "to",
  "values",
].map((attribute) => `[${attribute}*="url("]`);
const REFERRING = ['[*|href^="#"]', "[begin]", "[end]", "style", ...PAINTED].join();

/** All that refers to an id in the element and inside it. */
export function referencesIn(root: Element): Reference[] {
  const elements = [...root.querySelectorAll(REFERRING)];
  return (root.matches(REFERRING) ? [root, ...elements] : elements).flatMap((element) => {
    const references = [...element.attributes].flatMap(attributeAsReference);
    return element.localName === "style" ? [...references, rulesAsReference(element)] : references;
  });
}

/** Has what refers to elements find them under their new ids. Of several that had the same, the first is meant. */
export function renameReferences(
  root: Element,
  renamed: readonly (readonly [from: string, to: string])[],
): void {
  const newIds = new Map(renamed.filter(([from, to]) => from && from !== to).reverse());
  if (newIds.size > 0) for (const reference of referencesIn(root)) reference.rename(newIds);
}

export function attributeAsReference(attribute: Attr): Reference | [] {
  const named = () => idsInAttribute(attribute.localName, attribute.value);
  const ids = named().map(({ id }) => id);
  if (ids.length === 0) return [];
  return {
    ids,
    rename(newIds) {
      const changes = renameIds(named(), newIds);
      if (changes.length > 0) attribute.value = applyChanges(attribute.value, changes);
    },
  };
}

/** A rule for "#knob" needs no new name by itself, but follows one that the knob gets. */
function rulesAsReference(style: Element): Reference {
  const rules = () => style.textContent ?? "";
  return {
    ids: idsInStyles(rules()).map(({ id }) => id),
    rename(newIds) {
      const changes = renameIds(idsInRules(rules()), newIds);
      if (changes.length > 0) style.textContent = applyChanges(rules(), changes);
    },
  };
}
