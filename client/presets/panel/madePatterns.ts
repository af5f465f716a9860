import type { Presets } from "../engine/makePresets.ts";
import { fieldsOf } from "../engine/places.ts";
import { readSequence } from "../engine/sequenceRules.ts";

type Kept = Pick<Presets, "list" | "get" | "listSequences" | "getSequence" | "delete" | "deleteSequence">;

/** What a pattern has made for its steps, by the name of its sequence, and all other presets. */
export function foldPatterns(presets: Kept) {
  const patterns = new Map<string, string[]>(presets.listSequences().map((name) => [name, []]));
  const others = presets.list().filter((name) => {
    const steps = patterns.get(name.replace(/_\d+$/, ""));
    const isMade = steps && fieldsOf(fieldsOf(presets.get(name))["_meta"])["source"] === "data";
    if (isMade) steps.push(name);
    return !isMade;
  });
  return { others, patterns: [...patterns].filter(([, steps]) => steps.length > 0) };
}

/** The presets that a pattern has made go with its sequence, unless another one plays them. */
export function deleteSequence(presets: Kept, name: string): void {
  const steps = foldPatterns(presets).patterns.find(([pattern]) => pattern === name)?.[1] ?? [];
  presets.deleteSequence(name);
  const others = presets
    .listSequences()
    .flatMap((one) => readSequence(presets.getSequence(one))?.steps ?? []);
  const needed = new Set(others.map(({ preset }) => preset));
  for (const step of steps) if (!needed.has(step)) presets.delete(step);
}
