// `npm start`: runs the server with the arguments given, and again when it asks for that. This process loads nothing,
// so that an update can replace every file of the installation.
import { spawn } from "node:child_process";
import { fileURLToPath } from "node:url";

/** With this exit code the server asks for another start (`server/main.ts`). */
const ONCE_MORE = 75;

const isWindows = process.platform === "win32";
// There, a click into the terminal's window stops whoever writes into it until a key is pressed.
const output = isWindows ? "pipe" : "inherit";
let server;

// Ctrl-C comes to both from the terminal, and Windows has nothing gentler to hand on.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"])
  process.on(signal, () => isWindows || server.kill(signal));

function start() {
  const serve = fileURLToPath(new URL("serve.mjs", import.meta.url));
  // By the channel the server notices when this process has gone.
  const stdio = ["inherit", output, output, "ipc"];
  server = spawn(process.execPath, [...process.execArgv, serve, ...process.argv.slice(2)], { stdio });
  server.stdout?.pipe(process.stdout);
  server.stderr?.pipe(process.stderr);
  server.on("exit", (code) => (code === ONCE_MORE ? start() : process.exit(code ?? 1)));
}

start();
