/**
 * How the server knows a browser on its own machine again. A proxy there asks for everybody, and need not say so. But it
 * hands on this one port alone: who reaches another one from this machine sits at it, and gets a sign to show.
 */
import { randomBytes, timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { isFromThisMachine } from "./callers.ts";

const secret = randomBytes(24).toString("base64url");

/** Servers on one machine share its browsers' cookies. */
const nameFor = (port: number) => `velmora_host_${port}`;

/** The cookie that a host's browser sends to the server on this port. */
export const hostSign = (port: number): string => `${nameFor(port)}=${secret}`;

/** Whether a request comes from the person at the machine that runs the server. */
export function isHostMachine(request: Pick<IncomingMessage, "headers" | "socket">): boolean {
  if (!isFromThisMachine(request)) return false;
  const sign = Buffer.from(hostSign(request.socket.localPort ?? 0));
  return (request.headers.cookie ?? "").split(/;\s*/).some((text) => {
    const shown = Buffer.from(text);
    return shown.length === sign.length && timingSafeEqual(shown, sign);
  });
}

export interface HostDoor {
  readonly port: number;
  close(): void;
}

/** Opens the port where pages of the server on `appPort` get the sign. */
export async function openHostDoor(appPort: number, host: string): Promise<HostDoor> {
  const door = createServer((request, response) => {
    const { origin = "", host: asked = "" } = request.headers;
    // Browsers leave out port 80.
    const page = `http://${asked.replace(/:\d+$/, "")}:${appPort}`;
    const isOwnPage = URL.canParse(page) && origin === new URL(page).origin;
    if (!isOwnPage || !isFromThisMachine(request)) {
      response.writeHead(403).end();
      return;
    }
    response
      .writeHead(204, {
        "access-control-allow-origin": origin,
        "access-control-allow-credentials": "true",
        "set-cookie": `${hostSign(appPort)}; HttpOnly; SameSite=Strict; Path=/`,
      })
      .end();
  });
  await new Promise<void>((resolve, reject) => door.once("error", reject).listen(0, host, resolve));
  return {
    port: (door.address() as AddressInfo).port,
    close() {
      door.close();
      door.closeAllConnections();
    },
  };
}
