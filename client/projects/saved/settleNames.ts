import { carryOn } from "../../animation/carryOn.ts";
import { forgetSources } from "../../control/publishSignal.ts";
import { cueTextOf } from "../../engine/cueText.ts";
import { registerCues } from "../../engine/registerCue.ts";
import { writtenUids } from "../../parser/cueId.ts";

/** What the room and the signals know an element by, as long as it carries cues. */
export function namesOf(element: Element): readonly string[] {
  const text = cueTextOf(element);
  return text === null ? [] : [element.id, ...writtenUids(text)].filter(Boolean);
}

/**
 * Of several shapes with one name, as a drawing program makes them by duplicating, the last one in the drawing bears it. To
 * be asked before the drawing changes. The answer sees to that afterwards, once some have gone and others have been `read`
 * anew: the one that is read takes the name. What nobody bears any more says nothing, either.
 */
export function keepNames(
  drawing: Element,
): (names: Iterable<string>, read: ReadonlySet<Element>) => Promise<void> {
  const before = bearersIn(drawing);
  return async (names, read) => {
    const now = bearersIn(drawing);
    const due = new Set<Element>();
    for (const name of new Set(names)) {
      const [last, ...others] = (now.get(name) ?? []).toReversed();
      const isHeir = last !== before.get(name)?.at(-1) && !(last && read.has(last));
      if (!last) forgetSources(name);
      else if (isHeir || others.some((other) => read.has(other))) due.add(last);
    }
    for (const element of due) await carryOn(element, () => registerCues([element]));
  };
}

/** By their names, in the order of the drawing. */
function bearersIn(drawing: Element): ReadonlyMap<string, readonly Element[]> {
  const bearers = new Map<string, Element[]>();
  for (const element of drawing.querySelectorAll("[data-velmora]"))
    for (const name of new Set(namesOf(element))) {
      const known = bearers.get(name);
      if (known) known.push(element);
      else bearers.set(name, [element]);
    }
  return bearers;
}
