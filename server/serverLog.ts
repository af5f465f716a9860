import { format } from "node:util";

export interface LogEntry {
  /** Milliseconds since the epoch. */
  readonly ts: number;
  readonly text: string;
  readonly level: "log" | "warn" | "error";
}

export interface ServerLog {
  /** The entries numbered `since` and up that are still kept, and the number of the next one. */
  read(since: number): { readonly entries: readonly LogEntry[]; readonly seq: number };
}

const MOST_KEPT = 600;

/** From now on keeps what the process writes to its console, which the console page shows to the host. */
export function recordConsole(
  console: Pick<Console, "log" | "warn" | "error"> = globalThis.console,
): ServerLog {
  const kept: LogEntry[] = [];
  let seq = 0;
  for (const level of ["log", "warn", "error"] as const) {
    const write = console[level].bind(console);
    console[level] = (...parts: unknown[]) => {
      const text = inOneEntry(format(...parts));
      kept.push({ ts: Date.now(), text, level });
      seq++;
      if (kept.length > MOST_KEPT) kept.shift();
      write(text);
    };
  }
  return {
    read(since) {
      // A number from before a restart lies ahead of this log: the reader gets everything.
      const from = since > seq ? 0 : since;
      return { entries: kept.slice(Math.max(0, from - (seq - kept.length))), seq };
    },
  };
}

/** Names that others chose may not command the terminal, turn the text around, or begin a line like the server's own. */
function inOneEntry(text: string): string {
  return text
    .replace(/\r?\n(?=\S)/g, "\n  ")
    .replace(
      /[^\P{Cc}\n\t]|[\u2028-\u202e\u2066-\u2069]/gu,
      (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`,
    );
}
