/** The names of a stave's notes. */
type Notes = readonly string[];
/** By note of a stave, the number that it had before; null for a new one. */
export type Numbers = readonly (number | null)[];

/** Which of the former notes each one is, once a composer has put some between them or has taken some away. */
export function pairNotes(before: Notes, now: Notes): Numbers {
  // Transposed notes have their neighbours' names.
  if (before.length === now.length) return now.map((_, index) => index);
  const kept = longestKept(before, now);
  const from: (number | null)[] = now.map(() => null);
  let [old, at] = [0, 0];
  let [oldStart, start] = [0, 0];
  /** Between two that have stayed, as many notes as before are the same ones at other pitches. */
  const fill = () => {
    if (old - oldStart === at - start)
      for (let each = start; each < at; each++) from[each] = oldStart + each - start;
  };
  while (old < before.length && at < now.length) {
    if (before[old] === now[at]) {
      fill();
      from[at++] = old++;
      [oldStart, start] = [old, at];
    } else if (kept[old + 1]![at]! >= kept[old]![at + 1]!) old++;
    else at++;
  }
  [old, at] = [before.length, now.length];
  fill();
  return from;
}

/** How many notes can stay in their order, from each pair of places on. */
function longestKept(before: Notes, now: Notes): readonly (readonly number[])[] {
  const kept = Array.from({ length: before.length + 1 }, () => new Array<number>(now.length + 1).fill(0));
  for (let old = before.length - 1; old >= 0; old--)
    for (let at = now.length - 1; at >= 0; at--)
      kept[old]![at] =
        before[old] === now[at]
          ? kept[old + 1]![at + 1]! + 1
          : Math.max(kept[old + 1]![at]!, kept[old]![at + 1]!);
  return kept;
}

/** What is kept by number goes with its notes; undefined when none of them is left. */
export function takeAlong<T>(
  values: Readonly<Record<string, T>> | undefined,
  from: Numbers,
): Record<string, T> | undefined {
  const taken = from.flatMap((former, index) =>
    former !== null && values && former in values ? [[index, values[former]!] as const] : [],
  );
  return taken.length > 0 ? Object.fromEntries(taken) : undefined;
}

interface End {
  readonly stave?: number | undefined;
  readonly index: number;
}

/** A gliss stays between its notes, and goes with the first of them that is taken away. */
export function renumberGlisses<Gliss extends { readonly from: End; readonly to: End }>(
  glisses: readonly Gliss[] | undefined,
  stave: number,
  from: Numbers,
): Gliss[] | undefined {
  const renumber = (end: End) =>
    (end.stave ?? 0) === stave ? { ...end, index: from.indexOf(end.index) } : end;
  return glisses
    ?.map((gliss) => ({ ...gliss, from: renumber(gliss.from), to: renumber(gliss.to) }))
    .filter((gliss) => gliss.from.index >= 0 && gliss.to.index >= 0);
}
