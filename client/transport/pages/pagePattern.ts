import type { PageLiteral, PagePattern } from "../../parser/ast.ts";

export interface PageItem {
  /** The name of the page's file, without its ending. */
  readonly page: string;
  /** Seconds; null for a page that stays until somebody leaves it. */
  readonly dur: number | null;
}

type Random = () => number;

/**
 * Draws one pass of the pages. Numbers are drawn depth first and from left to right, in the same order on every
 * device, so that one seed shows everybody the same pages.
 */
export function expandPattern(node: PagePattern, random: Random): PageItem[] {
  if (node.type === "Literal") return itemsOf(node.value);
  const list = node.list.flatMap((inner) => expandPattern(inner, random));
  const times = node.repeats === "inf" ? 1 : node.repeats || 1;
  switch (node.type) {
    case "Pseq":
      return repeat(times, () => list);
    case "Pshuf": {
      const shuffled = shuffle(list, random);
      return repeat(times, () => shuffled);
    }
    case "Pxrand":
      return repeat(times, () => shuffle(list, random));
    case "Prand":
      return repeat(times, () => pick(list, random));
    case "Pchoose":
      return pick(list, random);
    default:
      return [];
  }
}

/** True when the pages go on until somebody leaves them. */
export function patternIsInfinite(node: PagePattern): boolean {
  return node.type !== "Literal" && (node.repeats === "inf" || node.list.some(patternIsInfinite));
}

export function pagesNamedIn(node: PagePattern): string[] {
  if (node.type !== "Literal") return node.list.flatMap(pagesNamedIn);
  return itemsOf(node.value).map(({ page }) => page);
}

function itemsOf(value: PageLiteral["value"]): PageItem[] {
  if (value === null || value === "") return [];
  // Pages are often named by their number.
  if (typeof value !== "object") return [{ page: String(value), dur: null }];
  return value.page ? [{ page: value.page, dur: value.dur > 0 ? value.dur : null }] : [];
}

function repeat(times: number, items: () => readonly PageItem[]): PageItem[] {
  return Array.from({ length: times }, items).flat();
}

function pick(list: readonly PageItem[], random: Random): PageItem[] {
  return list.length > 0 ? [list[Math.floor(random() * list.length)]!] : [];
}

/** Sorts by chance. A sort of our own, since those of browsers compare in orders of their own. */
function shuffle(list: readonly PageItem[], random: Random): PageItem[] {
  const shuffled: PageItem[] = [];
  for (const item of list) {
    let low = 0;
    let high = shuffled.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (random() < 0.5) high = middle;
      else low = middle + 1;
    }
    shuffled.splice(low, 0, item);
  }
  return shuffled;
}
