import { neverWaitForTerminal } from "./patientTerminal.ts";
import { performerAddresses } from "./performerAddresses.ts";
import { recordConsole } from "./serverLog.ts";
import { BadSetting, readSettings } from "./settings/readSettings.ts";
import type { Settings } from "./settings/settings.ts";
import { readSettingsFile, settingsFilePath } from "./settings/settingsFile.ts";
import { startAgain } from "./startAgain.ts";
import { type RunningServer, startServer } from "./startServer.ts";

declare global {
  /** Set by the desktop window when it runs the server inside itself. Ends the process at once. */
  var __velmoraShellRestart: (() => void) | undefined;
}

neverWaitForTerminal();
const log = recordConsole();

const settingsFile = settingsFilePath();
const settings = readSettingsOrEnd();
const server = await startServer({ ...settings, settingsFile, log, restart }).catch(endWithoutServer);
welcome(server);
// In a concert a server that lost one message is better than none.
process.on("uncaughtException", (error) => console.error("[server] Unexpected:", error));
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, end);

let ending: Promise<void> | undefined;

/** Writes what waits, and ends the server. Asked again, it answers the first call's end. */
export function close(): Promise<void> {
  ending ??= server.close();
  return ending;
}

async function end(): Promise<void> {
  setTimeout(() => process.exit(1), 10_000).unref();
  await close();
  process.exit(0);
}

async function restart(): Promise<void> {
  await close();
  (globalThis.__velmoraShellRestart ?? startAgain)();
}

function readSettingsOrEnd(): Settings {
  try {
    return readSettings({
      args: process.argv.slice(2),
      env: process.env,
      stored: readSettingsFile(settingsFile),
    });
  } catch (error) {
    if (error instanceof BadSetting) return giveUp(error.message);
    throw error;
  }
}

function endWithoutServer(error: NodeJS.ErrnoException): never {
  const { port } = settings;
  if (error.code === "EADDRINUSE") {
    return giveUp(
      `Port ${port} is already in use, most likely by a Velmora that still runs: see http://localhost:${port}/\n` +
        `End that one first, or start this one on another port: VELMORA_PORT=${port + 1} npm start`,
    );
  }
  if (error.code === "EACCES") {
    return giveUp(`Port ${port} may not be opened. Choose one above 1023: VELMORA_PORT=8001 npm start`);
  }
  throw error;
}

function giveUp(message: string): never {
  // The desktop window shows what its server throws.
  if (globalThis.__velmoraShellRestart) throw new Error(message);
  console.error(message);
  process.exit(1);
}

function welcome({ port }: RunningServer): void {
  const performers = performerAddresses(port);
  const lines = [
    "",
    "Velmora is running.",
    "",
    `  On this computer, open     http://localhost:${port}/`,
    ...performers.map(
      (address, at) =>
        `  ${at === 0 ? "Performers open           " : "or                        "} ${address}`,
    ),
    "",
    performers.length > 0
      ? "Performers' devices must be on the same network as this computer."
      : "No network was found, so other devices cannot connect yet.",
    "Press Ctrl-C to stop.",
    "",
  ];
  for (const line of lines) console.log(line);
}
