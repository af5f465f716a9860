import { carryOn } from "../../animation/carryOn.ts";
import { forgetSources } from "../../control/publishSignal.ts";
import { cueTextOf } from "../../engine/cueText.ts";
import { registerCues } from "../../engine/registerCue.ts";
import { writtenUids } from "../../parser/cueId.ts";

/** What the room and the signals know an element by, as long as it carries cues. */
export function namesOf(element: Element): readonly string[] {
  const text = cueTextOf(element);
  return text === null ? [] : [element.id, ...writtenUids(text)];
}

/**
 * Of several shapes with one name, as a drawing program makes them by duplicating, the last one in the drawing bears it. Sees
 * to that where some of them have been `read` anew or have gone. What nobody bears any more says nothing, either.
 */
export async function settleNames(
  drawing: Element,
  names: Iterable<string>,
  read: ReadonlySet<Element>,
): Promise<void> {
  const bearers = new Map<string, Element[]>();
  for (const element of drawing.querySelectorAll("[data-velmora]"))
    for (const name of new Set(namesOf(element))) bearers.set(name, [...(bearers.get(name) ?? []), element]);
  const due = new Set<Element>();
  for (const name of new Set(names)) {
    const [last, another] = (bearers.get(name) ?? []).toReversed();
    if (!last) forgetSources(name);
    else if (another || !read.has(last)) due.add(last);
  }
  for (const element of due) await carryOn(element, () => registerCues([element]));
}
