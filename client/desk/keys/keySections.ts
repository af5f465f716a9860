import { EDIT_KEYS } from "../../contributions/editActs.ts";
import { INK_KEYS } from "../../contributions/ink/inkKeys.ts";
import { pressedKey, typedKey } from "../../ui/keyNames.ts";
import { ESCAPE, type KeyRow, keysOf } from "../../ui/keyTable.ts";
import { ACTIONS } from "../actions/actions.ts";
import { CONSOLE_KEYS } from "../console/consoleKeys.ts";

interface Listed extends KeyRow {
  readonly listedAs?: string;
}

/** What each key does, as the page and the help show it: by sections, and in each the keys by what they do. */
export function keySections(): ReadonlyMap<string, ReadonlyMap<string, string>> {
  const { Transport, ...others } = ACTIONS;
  const page = { Transport: [...Transport, ESCAPE], ...others };
  // These mean something else while the pen is in the hand, notes are edited or the console is open.
  const tools = { Drawing: INK_KEYS, Editing: [...EDIT_KEYS, ...CONSOLE_KEYS] };
  return new Map([
    ...Object.entries(page).map(([name, rows]) => [name, linesOf(rows, typedKey)] as const),
    ...Object.entries(tools).map(([name, rows]) => [name, linesOf(rows, pressedKey)] as const),
  ]);
}

function linesOf(rows: readonly Listed[], nameKey: (key: string) => string): Map<string, string> {
  const lines = new Map<string, string>();
  for (const row of rows) {
    const [key] = keysOf(row);
    const text = row.listedAs ?? row.label;
    if (!key || !text) continue;
    const before = lines.get(text);
    const name = nameKey(key);
    lines.set(text, before ? `${before} ${name}`.replace(" Ctrl+", " / ") : name);
  }
  return lines;
}
