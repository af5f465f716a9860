import { spawn } from "node:child_process";

/** By this exit code a server that was started again asks for one more start. */
const ONCE_MORE = 75;
const mark = "VELMORA_STARTED_AGAIN";

/**
 * Replaces this server by a fresh process with the same arguments. The first process stays as its parent, so
 * that the terminal it was started from still shows the log and still ends it with Ctrl-C.
 */
export function startAgain(): void {
  if (process.env[mark]) process.exit(ONCE_MORE);
  const args = [...process.execArgv, ...process.argv.slice(1)];
  const child = spawn(process.execPath, args, { stdio: "inherit", env: { ...process.env, [mark]: "1" } });
  const signals = ["SIGINT", "SIGTERM", "SIGHUP"] as const;
  for (const signal of signals) {
    process.removeAllListeners(signal);
    process.on(signal, () => child.kill(signal));
  }
  child.on("exit", (code) => {
    if (code === ONCE_MORE) startAgain();
    else process.exit(code ?? 1);
  });
}
