import { plainId } from "../../parser/speltNames.ts";
import { isSame, isSameKind, type TreeElement, textOf } from "./drawingTree.ts";

/** Among so many of the former elements is looked for one that has changed and has no name. */
const LOOK_AHEAD = 20;

/** Finds each element's former self among the children of the same parent, by the new one. */
export function pairElements(
  before: readonly TreeElement[],
  now: readonly TreeElement[],
): Map<TreeElement, TreeElement> {
  const pairs = new Map<TreeElement, TreeElement>();
  const shorter = Math.min(before.length, now.length);
  let start = 0;
  while (start < shorter && isSame(before[start]!, now[start]!)) start++;
  let end = 0;
  while (end < shorter - start && isSame(before.at(-1 - end)!, now.at(-1 - end)!)) end++;
  for (let at = 0; at < start; at++) pairs.set(now[at]!, before[at]!);
  for (let at = 1; at <= end; at++) pairs.set(now.at(-at)!, before.at(-at)!);

  let former = before.slice(start, before.length - end);
  let saved = now.slice(start, now.length - end);
  // Wherever a shape stands now, it is known by all that it is, else by its name, or else by all but the names: some
  // programs give new ones with each save.
  for (const nameOf of [textOf, idOf, textWithoutIds]) {
    const named = groupBy(former.toReversed(), nameOf);
    saved = saved.filter((each) => {
      const name = nameOf(each);
      const known = name ? named.get(name)?.pop() : undefined;
      if (!known || !isSameKind(known, each)) return true;
      pairs.set(each, known);
      return false;
    });
    const taken = new Set(pairs.values());
    former = former.filter((each) => !taken.has(each));
  }
  // One that has been changed and has no name is the next of its kind.
  for (const each of saved) {
    const at = former
      .slice(0, LOOK_AHEAD)
      .findIndex((one) => isSameKind(one, each) && mayBeRenamed(idOf(one), idOf(each)));
    if (at >= 0) pairs.set(each, former.splice(at, 1)[0]!);
  }
  return pairs;
}

function groupBy(
  elements: readonly TreeElement[],
  nameOf: (element: TreeElement) => string,
): ReadonlyMap<string, TreeElement[]> {
  const groups = new Map<string, TreeElement[]>();
  for (const each of elements) {
    const group = groups.get(nameOf(each));
    if (group) group.push(each);
    else groups.set(nameOf(each), [each]);
  }
  return groups;
}

const idOf = ({ attributes }: TreeElement) => attributes["id"] ?? "";

/** What an element says, but for an id that only names it and is no cue. */
const textWithoutIds = (element: TreeElement) => textOf(element).replaceAll(/\sid="[^"(]*"/g, "");

/** An element gets its first id with its first cue, and one whose cue stands in its id another with each. */
function mayBeRenamed(before: string, now: string): boolean {
  return before === "" || [before, now].some((id) => plainId(id).includes("("));
}

/** The most elements that can stay where they are while the others are moved among them. */
export function inOrder(elements: readonly TreeElement[]): Set<TreeElement> {
  /** Of the rows of each length, the last element of the one that ends earliest. */
  const ends: TreeElement[] = [];
  const previous = new Map<TreeElement, TreeElement | undefined>();
  for (const element of elements) {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (ends[middle]!.index < element.index) low = middle + 1;
      else high = middle;
    }
    previous.set(element, ends[low - 1]);
    ends[low] = element;
  }
  const row = new Set<TreeElement>();
  for (let at = ends.at(-1); at; at = previous.get(at)) row.add(at);
  return row;
}
