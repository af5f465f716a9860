/** What the console page does with the machine itself: restart, updates, the menu entry, the log. */
import type { AddressInfo } from "node:net";
import type { FastifyInstance } from "fastify";
import { appVersion } from "../../appFolder.ts";
import { performerAddresses } from "../../performerAddresses.ts";
import type { ServerLog } from "../../serverLog.ts";
import { isHostMachine } from "../requests/hostSign.ts";
import { hostOnly } from "../requests/makeHttp.ts";
import { Refusal } from "../requests/refusal.ts";
import { installLauncher, launcherStatus } from "./launcher.ts";
import { checkout, pullUpdate } from "./updates.ts";

export interface HostRoutes {
  /** The program's own folder. */
  readonly appDir: string;
  /** At which a proxy serves it. */
  readonly address?: URL | undefined;
  readonly log: ServerLog;
  /** Copies a demo to the user's own projects. */
  keepDemo(name: string): Promise<void>;
  /** Ends this server and starts it again. */
  restart?: (() => void) | undefined;
}

export function serveHost(
  http: FastifyInstance,
  { appDir, address, log, restart, keepDemo }: HostRoutes,
): void {
  const onRequest = hostOnly;

  http.get("/api/server-info", async () => {
    const { port } = http.server.address() as AddressInfo;
    const addresses = performerAddresses(port, address);
    return {
      version: appVersion(appDir),
      urls: addresses.map(({ url }) => url),
      networks: addresses.map(({ network }) => network ?? ""),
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

  http.get("/api/launcher-status", async ({ raw }) =>
    isHostMachine(raw) ? launcherStatus(appDir) : { supported: false, installed: false },
  );
  http.post("/api/install-launcher", { onRequest }, async () => {
    await installLauncher(appDir);
    return { ok: true };
  });

  http.get("/api/update-check", async ({ raw }) => {
    const found = isHostMachine(raw) ? await checkout(appDir) : null;
    return found ? { git: true, ...found } : { git: false };
  });
  http.post("/api/update", { onRequest }, async () => ({
    ok: true,
    ...(await pullUpdate(appDir, keepDemo)),
  }));
}
