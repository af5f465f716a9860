import type { Drawing, DrawnElement } from "../../../common/drawing/drawing.ts";
import { cueTextIn } from "../../parser/speltNames.ts";
import type { TextChange } from "../../score/longText.ts";
import { isSame, isSameKind, readTree, type TreeElement, textOf } from "./drawingTree.ts";
import { inOrder, pairElements } from "./pairElements.ts";

/**
 * What somebody has changed in a drawing that was saved. An element goes by its number in the drawing before, and a new
 * one by its number among the new ones.
 */
export interface DrawingChanges {
  readonly altered: readonly AlteredElement[];
  /** With all that they hold. */
  readonly removed: readonly { readonly index: number; readonly parent: number }[];
  /** New elements, and those that stand elsewhere now; each comes after what it follows. */
  readonly placed: readonly PlacedElement[];
  /** The new elements, in a drawing of their own; empty when there are none. */
  readonly added: string;
  /** All elements of the saved drawing in their order: those from before in stretches, the new ones with all they hold. */
  readonly order: readonly (Stretch | { readonly added: number })[];
  /** Whether every element, the lines of sounds included, has its number in the file from before. */
  readonly isInPlace: boolean;
  /** Where the text differs, and what stands there now. */
  readonly text: TextChange;
}

export interface AlteredElement {
  readonly index: number;
  readonly id: string;
  readonly formerId: string;
  /** Its cue text, be it in an attribute or in its id. */
  readonly cue: string;
  readonly formerCue: string;
  /** Of its other attributes, those that differ. */
  readonly attributes: readonly AlteredAttribute[];
  /** How it begins, as written. */
  readonly tag: string;
  /** Others have the same id. */
  readonly isAmbiguous: boolean;
}

/** Null stands for an attribute that is not there. */
export interface AlteredAttribute {
  readonly name: string;
  readonly before: string | null;
  readonly now: string | null;
}

interface Stretch {
  readonly from: number;
  readonly count: number;
}

export type AnyElement = { readonly from: number } | { readonly added: number };

export interface PlacedElement {
  readonly element: AnyElement;
  readonly parent: number;
  /** Null for the first in its parent. */
  readonly after: AnyElement | null;
}

/** Null when the drawing has become another one. */
export function compareDrawings(before: Drawing, now: Drawing): DrawingChanges | null {
  const [former, saved] = [readTree(before), readTree(now)];
  if (!isSameKind(former, saved)) return null;
  const altered: AlteredElement[] = [];
  const removed: { index: number; parent: number }[] = [];
  const placed: PlacedElement[] = [];
  const added: string[] = [];
  const order: (Stretch | { readonly added: number })[] = [];
  compare(former, saved);
  return {
    altered,
    removed,
    placed,
    added: added.length > 0 ? inDrawing(now, added) : "",
    order,
    isInPlace: placed.length === 0 && removed.length === 0 && areLinesInPlace(before, now),
    text: compareTexts(before.text, now.text),
  };

  function compare(one: TreeElement, other: TreeElement): void {
    if (isSame(one, other)) {
      keep(one.index, one.size);
      return;
    }
    keep(one.index, 1);
    const alteration = alterationOf(one, other);
    if (alteration) {
      const { id } = other.attributes;
      const isAmbiguous = id !== undefined && now.byId.get(id)!.length > 1;
      const tag = now.text.slice(other.start, other.tagEnd);
      altered.push({ index: one.index, tag, ...alteration, isAmbiguous });
    }
    compareChildren(one, other);
  }

  function compareChildren(one: TreeElement, other: TreeElement): void {
    const pairs = pairElements(one.children, other.children);
    const kept = new Set(pairs.values());
    for (const child of one.children)
      if (!kept.has(child)) removed.push({ index: child.index, parent: one.index });
    const staying = inOrder(other.children.flatMap((child) => pairs.get(child) ?? []));
    let after: AnyElement | null = null;
    for (const child of other.children) {
      const formerChild = pairs.get(child);
      const element: AnyElement = formerChild ? { from: formerChild.index } : { added: added.length };
      if (formerChild) compare(formerChild, child);
      else {
        order.push({ added: added.length });
        added.push(textOf(child));
      }
      if (!formerChild || !staying.has(formerChild)) placed.push({ element, parent: one.index, after });
      after = element;
    }
  }

  function keep(from: number, count: number): void {
    const last = order.at(-1);
    if (last && "from" in last && last.from + last.count === from)
      order[order.length - 1] = { from: last.from, count: last.count + count };
    else order.push({ from, count });
  }
}

type Alteration = Omit<AlteredElement, "index" | "tag" | "isAmbiguous">;

function alterationOf(
  { attributes: before }: TreeElement,
  { attributes: now }: TreeElement,
): Alteration | null {
  const names = new Set([...Object.keys(before), ...Object.keys(now)]);
  const differing = [...names].filter((name) => before[name] !== now[name]);
  if (differing.length === 0) return null;
  const [formerId = "", id = ""] = [before["id"], now["id"]];
  return {
    id,
    formerId,
    cue: cueTextIn((name) => now[name]),
    formerCue: cueTextIn((name) => before[name]),
    attributes: differing
      .filter((name) => name !== "id" && name !== "data-velmora")
      .map((name) => ({ name, before: before[name] ?? null, now: now[name] ?? null })),
  };
}

function areLinesInPlace({ elements: before }: Drawing, { elements: now }: Drawing): boolean {
  const isLine = (element?: DrawnElement) => element !== undefined && "data-extent-for" in element.attributes;
  return before.length === now.length && before.every((each, at) => isLine(each) === isLine(now[at]));
}

/** What the elements may say depends on what the drawing declares before them. */
function inDrawing({ text, root }: Drawing, elements: readonly string[]): string {
  const opening = text.slice(0, root.tagEnd).replace(/\/>$/, ">");
  return `${opening}${elements.join("")}</${root.name}>`;
}

function compareTexts(before: string, now: string): TextChange {
  const shorter = Math.min(before.length, now.length);
  let start = 0;
  while (start < shorter && before.charCodeAt(start) === now.charCodeAt(start)) start++;
  let same = 0;
  while (
    same < shorter - start &&
    before.charCodeAt(before.length - 1 - same) === now.charCodeAt(now.length - 1 - same)
  )
    same++;
  return { start, end: before.length - same, now: now.slice(start, now.length - same) };
}
