/** Bytes that may wait for a terminal that takes nothing. */
const MOST_WAITING = 2 ** 16;

interface Inside {
  readonly _handle?: { setBlocking?(isBlocking: boolean): void };
  _write?: unknown;
}

/** From now on the log holds nobody up: a terminal that was closed, or paused with Ctrl-S, misses what it does not take. */
export function neverWaitForTerminal(): void {
  for (const terminal of [process.stdout, process.stderr]) {
    // Without a listener a failed write ends up in the log, which fails again.
    terminal.on("error", () => {});
    // Node waits for each write to a terminal, and has no public switch for it.
    const inside = terminal as unknown as Inside;
    inside._handle?.setBlocking?.(false);
    // On Windows, it writes to a pipe past the stream, and waits there.
    if (process.platform === "win32" && !terminal.isTTY) delete inside._write;
  }
  for (const level of ["log", "warn", "error"] as const) {
    const write = console[level].bind(console);
    const terminal = level === "log" ? process.stdout : process.stderr;
    // The desktop window's server writes there itself, and nothing keeps it from waiting. The window shows the log.
    const isPatient = process.platform !== "win32" || !terminal.isTTY;
    console[level] = (...parts: unknown[]) => {
      if (isPatient && terminal.writableLength < MOST_WAITING) write(...parts);
    };
  }
}
