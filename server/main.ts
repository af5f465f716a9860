import { writeSync } from "node:fs";
import { dirname } from "node:path";
import { goOnAsUser } from "./goOnAsUser.ts";
import { neverWaitForTerminal } from "./patientTerminal.ts";
import { performerAddresses } from "./performerAddresses.ts";
import { recordConsole } from "./serverLog.ts";
import { BadSetting, readSettings, uselessArguments } from "./settings/readSettings.ts";
import type { Settings } from "./settings/settings.ts";
import { readSettingsFile, settingsFilePath } from "./settings/settingsFile.ts";
import { startOnPort } from "./startOnPort.ts";
import { type RunningServer, startServer } from "./startServer.ts";

declare global {
  /** Set by the desktop window when it runs the server inside itself. Ends the process at once. */
  var __velmoraShellRestart: (() => void) | undefined;
}

/** With this exit code `tools/start.mjs` starts the server again. */
const ONCE_MORE = 75;

neverWaitForTerminal();
const log = recordConsole();

const settingsFile = settingsFilePath();
const settings = readSettingsOrEnd();
const canRestart = process.connected || globalThis.__velmoraShellRestart !== undefined;
const server = await startServer({
  ...settings,
  settingsFile,
  log,
  restart: canRestart ? restart : undefined,
  listening: () => goOnAsUser(settings.projectsDir, dirname(settingsFile)),
}).catch(endWithoutServer);
welcome(server);
if (!globalThis.__velmoraShellRestart) tellUseless();
let ending: Promise<void> | undefined;
// In a concert a server that lost one message is better than none.
process.on("uncaughtException", (error) => console.error("[server] Unexpected:", error));
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, end);
process.on("disconnect", end);
if (process.connected === false) end();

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
  if (globalThis.__velmoraShellRestart) globalThis.__velmoraShellRestart();
  else process.exit(ONCE_MORE);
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

function tellUseless(): void {
  const useless = uselessArguments(process.argv.slice(2));
  if (useless.length === 0) return;
  console.warn(`Not understood, and without effect: ${useless.join(" ")}`);
  console.warn("Options reach the server in every terminal by: node tools/start.mjs --osc-out HOST:PORT\n");
}

function endWithoutServer(error: NodeJS.ErrnoException): never {
  const { port } = settings;
  if (error.code === "EADDRINUSE") {
    return giveUp(
      `Port ${port} is already in use, most likely by a Velmora that still runs: see http://localhost:${port}/\n` +
        `End that one first, or start this one on another port: ${startOnPort(port + 1)}`,
    );
  }
  if (error.code === "EACCES") {
    return giveUp(`Port ${port} may not be opened. Choose one above 1023: ${startOnPort(8001)}`);
  }
  throw error;
}

function giveUp(message: string): never {
  // The desktop window shows what its server throws.
  if (globalThis.__velmoraShellRestart) throw new Error(message);
  // The console need not have written it by the end of the process.
  writeSync(2, `${message}\n`);
  process.exit(1);
}

function welcome({ port }: RunningServer): void {
  const performers = performerAddresses(port, settings.address);
  const lines = [
    "",
    "Velmora is running.",
    "",
    `  On this computer, open     http://localhost:${port}/`,
    ...performers.map(
      ({ url, network }, at) =>
        `  ${at === 0 ? "Performers open           " : "or                        "} ${url}${network ? `  (${network})` : ""}`,
    ),
    "",
    performers.length > 0
      ? "Performers' devices must be on the same network as this computer."
      : "No network was found, so other devices cannot connect yet.",
    "If they find nothing there, this computer's firewall must let Node accept connections.",
    "And the Wi-Fi must let its devices reach each other: many that are made for guests keep them apart.",
    "Press Ctrl-C to stop.",
    "",
  ];
  for (const line of lines) console.log(line);
}
