import { type KeyRow, keyTable } from "../../ui/keyTable.ts";

interface ConsoleKey extends KeyRow {
  readonly key: string;
  readonly does: "run line" | "run all" | "browse cues";
}

/** Keys of the open console. What they do comes with it, at its first opening. */
export const CONSOLE_KEYS: readonly ConsoleKey[] = [
  { key: "Ctrl+Enter", does: "run line", label: "Run line in live console" },
  { key: "Ctrl+Shift+Enter", does: "run all" },
  { key: "Ctrl+j", does: "browse cues", label: "Cue browser in live console" },
];

export const consoleKeys = keyTable(CONSOLE_KEYS);
