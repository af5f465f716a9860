import type { ArmedNote } from "./notes.ts";
import type { NotationSavedEntry } from "./savedEdits.ts";

/** A notation on the score, drawn at the place of the element that carries its cue. */
export interface DrawnNotation {
  readonly host: Element;
  readonly uid: string;
  readonly kind: "stave" | "system";
  /** The notes as they stand on the score, edits included; by stave in a system. */
  readonly pitches: readonly (readonly string[])[];
  readonly group: SVGGElement;
  readonly notes: readonly ArmedNote[];
  /** Draws it again, with these edits laid over the saved ones. */
  readonly render: (edits?: NotationSavedEntry) => DrawnNotation;
}

export const RENDERED_CLASS = "velmora-notation-host-rendered";

const byHost = new WeakMap<Element, DrawnNotation>();
const byGroup = new WeakMap<Element, DrawnNotation>();

export function notationOf(host: Element): DrawnNotation | undefined {
  return byHost.get(host);
}

/** The notation that an element inside its drawing belongs to. */
export function notationAround(element: Element): DrawnNotation | undefined {
  const group = element.closest(`.${RENDERED_CLASS}`);
  return group ? byGroup.get(group) : undefined;
}

export function rememberNotation(notation: DrawnNotation): void {
  byHost.set(notation.host, notation);
  byGroup.set(notation.group, notation);
}

export function removeNotation(host: Element): void {
  notationOf(host)?.group.remove();
  byHost.delete(host);
}

// The browser keeps this list up to date, so that a frame need not search the score.
const groups = document.getElementsByClassName(RENDERED_CLASS);

export function drawnNotations(): DrawnNotation[] {
  return Array.from(groups, (group) => byGroup.get(group)).filter((notation) => notation !== undefined);
}
