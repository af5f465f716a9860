/**
 * What only the host may do. Scores bring scripts, guests may have written them, and they run in the host's browser too.
 * So the host's console has a port of its own, where nothing of a score is served: browsers keep its pages apart from all
 * others. It is open to this machine alone, and no proxy hands it on.
 */
import type { AddressInfo } from "node:net";
import type { FastifyInstance, FastifyRequest } from "fastify";
import { isForeignPage } from "./callers.ts";
import { makeHttp } from "./makeHttp.ts";
import { Refusal } from "./refusal.ts";

const MARK = "isHostDoor";

/** The HTTP server behind that port. */
export function makeHostDoor(): FastifyInstance {
  const door = makeHttp().decorate(MARK, true);
  door.addHook("onSend", async ({ url }, reply) => {
    // No other page holds this one in a frame or by the window that it has opened, or loads anything from here but its
    // sign: by that, one that came through a tunnel finds out whether this port came along.
    reply.headers({
      "content-security-policy": "frame-ancestors 'none'",
      "cross-origin-opener-policy": "same-origin",
      "cross-origin-resource-policy": url === "/favicon.svg" ? "cross-origin" : "same-origin",
    });
  });
  return door;
}

/** Whether the host's console asks. */
export function isHost({ server, headers }: Pick<FastifyRequest, "server" | "headers">): boolean {
  const { host = "", "sec-fetch-site": from = "same-origin" } = headers;
  // Whoever answers for the names in a network can lead any other one here.
  const isAskedForByAddress = /^(127\.0\.0\.1|localhost):/.test(host);
  return (
    server.hasDecorator(MARK) && isAskedForByAddress && from === "same-origin" && !isForeignPage(headers)
  );
}

/** For a route's `onRequest`: guests are refused. */
export async function hostOnly(request: FastifyRequest): Promise<void> {
  if (isHost(request)) return;
  throw new Refusal(
    403,
    "Only the server's console can do this. It opens at /host, on the computer that runs the server.",
  );
}

const FROM_SERVER = 20_000;

/**
 * Opens the port beside a server on `port`, and answers the console's address. It is the same at each start, so that the
 * console finds its server again, and a bookmark the console.
 */
export async function openHostDoor(door: FastifyInstance, port: number): Promise<string> {
  const host = "127.0.0.1";
  const first = port + (port < 40_000 ? FROM_SERVER : -FROM_SERVER);
  const openFrom = (port: number): Promise<unknown> =>
    door.listen({ host, port }).catch((error) => {
      // Taken by another program, or kept by the system, as Windows does with whole rows of them.
      if (!["EADDRINUSE", "EACCES"].includes(error.code)) throw error;
      return openFrom(port + 1);
    });
  await openFrom(first);
  return `http://${host}:${(door.server.address() as AddressInfo).port}/host`;
}
