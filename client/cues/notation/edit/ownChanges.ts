import { isRecord } from "../../../../common/isRecord.ts";
/**
 * Lays what has changed from `before` to `mine` over `theirs`, field by field, so that two who edit apart both
 * keep their work. Lists and plain values count as one; `undefined` stands for a field that is not there.
 */
export function layOwnChanges(before: unknown, mine: unknown, theirs: unknown): unknown {
  if (isSame(before, mine)) return theirs;
  if (!isRecord(mine)) return mine;
  const [known, room] = [before, theirs].map((value) => (isRecord(value) ? value : {}));
  const fields = Object.keys({ ...room, ...mine })
    .map((name) => [name, layOwnChanges(known?.[name], mine[name], room?.[name])])
    .filter(([, value]) => value !== undefined);
  return Object.fromEntries(fields);
}

export function isSame(one: unknown, other: unknown): boolean {
  if (!isRecord(one) || !isRecord(other)) return JSON.stringify(one) === JSON.stringify(other);
  return Object.keys({ ...one, ...other }).every((name) => isSame(one[name], other[name]));
}
