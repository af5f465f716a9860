import { scopeOf } from "../../state/cueScope.ts";
import type { TextCue } from "./textParams.ts";

/** A cue that other screens can start on this one. */
export interface KnownText {
  readonly uid: string;
  readonly cue: TextCue;
  readonly element: Element | null;
}

const known = new Map<string, readonly KnownText[]>();

/** The texts of the drawings, by the id under which other screens name them. */
export const knownTexts: ReadonlyMap<string, readonly KnownText[]> = known;

/** What the shape itself says under this uid. Other texts come by a button, or by another cue. */
export function ownText(uid: string, element: Element | null): KnownText | undefined {
  return known.get(element?.id || uid)?.findLast((text) => text.uid === uid && text.element === element);
}

export function rememberText(cue: TextCue, element: Element, uid: string): void {
  const id = element.id || uid;
  const text: KnownText = { cue, element, uid };
  known.set(id, [...(known.get(id) ?? []), text]);
  scopeOf(element).add(() => {
    const others = (known.get(id) ?? []).filter((other) => other !== text);
    if (others.length > 0) known.set(id, others);
    else known.delete(id);
  });
}
