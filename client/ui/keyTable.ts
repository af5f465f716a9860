/** Something that keys can do. */
export interface KeyRow {
  /**
   * The key as `KeyboardEvent.key` names it: "M" is M with Shift. What is held besides stands before a small letter:
   * "Ctrl+z", "Ctrl+Shift+z". Ctrl is Command, too. The list of shortcuts shows the first of several keys.
   */
  readonly key?: string | readonly string[];
  readonly label?: string;
}

/** A row of a tool in the performer's hand, or of an open panel: as long as that has the keys, they mean this. */
export interface ToolKey extends KeyRow {
  readonly key: string | readonly string[];
  /** In the list of shortcuts. Rows that say the same share a line, and one that says nothing has none. */
  readonly label?: string;
  /** Where it answers false, the key is left to others. */
  hasUse?(): boolean;
  run(): void;
}

/** Its layers have it before all others, see `escape.ts`. */
export const ESCAPE = { key: "Escape", label: "Back out of the current tool, panel or popup" } as const;

export type KeyTable<Row extends KeyRow> = ReadonlyMap<string, Row>;

/**
 * The rows by their keys. A key has one meaning at a time: where two rows want the same, neither the page nor its help
 * begins, so that this is found by whoever adds the second one, and never on a stage.
 */
export function keyTable<Row extends KeyRow>(rows: readonly Row[]): KeyTable<Row> {
  const table = new Map<string, Row>();
  for (const row of rows) {
    for (const key of keysOf(row)) {
      const owner = key === ESCAPE.key ? ESCAPE : table.get(key);
      if (owner)
        throw new Error(`The key "${key}" is taken by “${owner.label}”: “${row.label}” needs another.`);
      table.set(key, row);
    }
  }
  return table;
}

export const keysOf = ({ key = [] }: KeyRow): readonly string[] => [key].flat();

/** The key of a press, as rows write it. */
export function keyOf({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): string {
  const held = [...(ctrlKey || metaKey ? ["Ctrl"] : []), ...(altKey ? ["Alt"] : [])];
  if (held.length === 0) return key;
  return [...held, ...(shiftKey ? ["Shift"] : []), key.length === 1 ? key.toLowerCase() : key].join("+");
}

/** Does what the table says of the key. Answers whether it has a use now. */
export function answerKey(table: KeyTable<ToolKey>, event: KeyboardEvent): boolean {
  const row = table.get(keyOf(event));
  if (!row || row.hasUse?.() === false) return false;
  row.run();
  return true;
}
