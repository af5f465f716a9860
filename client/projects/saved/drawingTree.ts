import type { Drawing, DrawnElement } from "../../../common/drawing/drawing.ts";
import { cuesIn } from "../../parser/cueId.ts";
import { cueInName, isBlockName, nameThat } from "../../parser/speltNames.ts";

/** A drawing's element with those that it holds, as two of its saves are compared. */
export interface TreeElement extends Pick<DrawnElement, "name" | "attributes" | "start" | "tagEnd" | "end"> {
  readonly drawing: Drawing;
  /** In document order, as `DrawingSource` counts them. */
  readonly index: number;
  /** How many elements it holds, itself included. */
  readonly size: number;
  readonly children: readonly TreeElement[];
}

/** The lines that show how far sounds reach are no part of it: each screen draws them anew by the cues. */
export function readTree(drawing: Drawing): TreeElement {
  let next = 0;
  let index = 0;
  const { elements } = drawing;
  return readElement();

  function readElement(): TreeElement {
    const element = elements[next++]!;
    const own = index++;
    const children: TreeElement[] = [];
    while ((elements[next]?.start ?? Number.POSITIVE_INFINITY) < element.end) {
      if ("data-extent-for" in elements[next]!.attributes) skip(elements[next]!.end);
      else children.push(readElement());
    }
    return { ...element, drawing, index: own, size: index - own, children };
  }

  function skip(end: number): void {
    while ((elements[next]?.start ?? Number.POSITIVE_INFINITY) < end) next++;
  }
}

export function textOf({ drawing, start, end }: TreeElement): string {
  return drawing.text.slice(start, end);
}

export function isSame(one: TreeElement, other: TreeElement): boolean {
  return one.end - one.start === other.end - other.start && textOf(one) === textOf(other);
}

/**
 * Whether one can become the other by what is changed on it and among its children. What the page does to an element
 * only as its drawing opens makes another one of it.
 */
export function isSameKind(one: TreeElement, other: TreeElement): boolean {
  return one.name === other.name && openedFor(one) === openedFor(other) && wordsOf(one) === wordsOf(other);
}

/** What the page does to an element as its drawing opens: links are resolved, shapes made draggable, blocks put in place. */
function openedFor({ attributes }: Pick<TreeElement, "attributes">): string {
  const { "data-velmora": cue = "" } = attributes;
  const parts = Object.entries(attributes).flatMap(([name, value]) =>
    (/(?:^|:)href$/.test(name) && !value.startsWith("#")) || /url\((?!\s*["']?#)/.test(value)
      ? `${name}=${value}`
      : [],
  );
  const text = cue || cueInName((name) => attributes[name]);
  const drags = cuesIn(/\bdrag/i.test(text) ? text : "").filter((each) =>
    /^(?:cue:)?drag\b|\bdrag-/i.test(each),
  );
  return [...parts, ...drags, blockNameOf({ attributes })].join("\n");
}

/** "reuse(menu)" for a block, "use(menu)" for where it is shown; empty for all else. */
function blockNameOf({ attributes }: Pick<TreeElement, "attributes">): string {
  return nameThat(isBlockName, (name) => attributes[name]);
}

/** Elements in which blanks are seen, or may mean something. */
const WORDED = /^(?:svg:)?(?:text|tspan|textPath|title|desc|style|script)$/;

/** What stands in it beside elements. */
function wordsOf({ drawing, name, tagEnd, end, children }: TreeElement): string {
  let words = "";
  let from = tagEnd;
  for (const child of children) {
    words += drawing.text.slice(from, child.start);
    from = child.end;
  }
  words += drawing.text.slice(from, end);
  return WORDED.test(name)
    ? words
    : words.replaceAll(/<g\b[^>]*\sdata-extent-for=.*?<\/g>|<!--.*?-->|<\/[^>]*>|\s+/gs, "");
}
