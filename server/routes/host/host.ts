/** What the console page does with the machine itself: restart, updates, the menu entry, the log. */
import type { FastifyInstance } from "fastify";
import { appVersion } from "../../appFolder.ts";
import { performerAddresses } from "../../performerAddresses.ts";
import type { ServerLog } from "../../serverLog.ts";
import { isFromThisMachine } from "../requests/callers.ts";
import { hostOnly, isHost } from "../requests/hostDoor.ts";
import { Refusal } from "../requests/refusal.ts";
import { installLauncher, launcherStatus } from "./launcher.ts";
import { checkout, pullUpdate } from "./updates.ts";

export interface HostRoutes {
  /** The program's own folder. */
  readonly appDir: string;
  /** The address at which a proxy serves it. */
  readonly address?: URL | undefined;
  /** The port of pages and the room. */
  port(): number;
  consoleAddress(): string;
  readonly log: ServerLog;
  /** Copies a demo to the user's own projects. */
  keepDemo(name: string): Promise<void>;
  /** Ends this server and starts it again. */
  restart?: (() => void) | undefined;
}

export function serveHost(
  http: FastifyInstance,
  { appDir, address, port, consoleAddress, log, restart, keepDemo }: HostRoutes,
): void {
  const onRequest = hostOnly;

  http.get("/api/server-info", async (request) => {
    const addresses = performerAddresses(port(), address);
    return {
      version: appVersion(appDir),
      urls: addresses.map(({ url }) => url),
      networks: addresses.map(({ network }) => network ?? ""),
      port: port(),
      console: !isHost(request) && isFromThisMachine(request.raw) ? consoleAddress() : undefined,
      scores: isHost(request) ? `http://localhost:${port()}/` : undefined,
    };
  });

  http.post("/api/restart", { onRequest }, async (_request, reply) => {
    if (!restart) throw new Refusal(501, "This server cannot restart itself. End it and start it again.");
    reply.raw.once("finish", restart);
    return { ok: true };
  });

  http.get<{ Querystring: { since?: string } }>("/api/server-log", { onRequest }, async ({ query }) => ({
    ok: true,
    ...log.read(Math.max(0, Math.trunc(Number(query.since)) || 0)),
  }));

  http.get("/api/launcher-status", async (request) =>
    isHost(request) ? launcherStatus(appDir) : { supported: false, installed: false },
  );
  http.post("/api/install-launcher", { onRequest }, async () => {
    await installLauncher(appDir);
    return { ok: true };
  });

  http.get("/api/update-check", async (request) => {
    const found = isHost(request) ? await checkout(appDir) : null;
    return found ? { git: true, ...found } : { git: false };
  });
  http.post("/api/update", { onRequest }, async () => ({
    ok: true,
    ...(await pullUpdate(appDir, keepDemo)),
  }));
}
