/** Who is asking: the rules that keep guests and foreign web pages out of the host's machine. */
import type { IncomingHttpHeaders, IncomingMessage } from "node:http";
import { isIP } from "node:net";
import { hostname, networkInterfaces } from "node:os";

/**
 * Whether a page that is open on the machine of the server asks. A proxy there asks for everybody: it says for whom, or
 * the address of its pages is not the one that it asks.
 */
export function isFromThisMachine({ headers, socket }: Pick<IncomingMessage, "headers" | "socket">): boolean {
  const { host, origin, referer, forwarded, "x-forwarded-for": asksFor } = headers;
  if (forwarded || asksFor || !isOwnAddress(socket.remoteAddress ?? "")) return false;
  const asked = `http://${host}`;
  return originOf(origin ?? referer ?? asked) === originOf(asked) && isOwnDoor(asked, socket.localPort);
}

/**
 * Whether a request was sent to a name of this machine, or to the address under which a proxy serves it. Another web
 * site can let a name of its own lead here, and its pages would then count as pages of this server.
 */
export function isSentHere({ host }: IncomingHttpHeaders, proxy?: URL): boolean {
  return host === undefined || isOwnName(host) || nameIn(host) === proxy?.hostname;
}

/** Whether a request, or an upgrade to a WebSocket, was sent by a page of another web site. */
export function isForeignPage(headers: IncomingHttpHeaders, proxy?: URL): boolean {
  if (headers.origin === undefined || headers.origin === proxy?.origin) return false;
  const origin = URL.canParse(headers.origin) ? new URL(headers.origin).host : "";
  return origin === "" || ![headers.host, headers["x-forwarded-host"]].includes(origin);
}

function originOf(address: string): string | undefined {
  return URL.canParse(address) ? new URL(address).origin : undefined;
}

/** A web page elsewhere can point a name of its own at this machine, and another port may be a proxy's. */
function isOwnDoor(address: string, localPort: number | undefined): boolean {
  if (!URL.canParse(address)) return false;
  const { hostname, port } = new URL(address);
  const name = nameIn(hostname);
  // By these names it is a tunnel's: whoever has laid it has an account here.
  if (name === "localhost" || isLoopback(name)) return true;
  return (isOwnAddress(name) || ownNames().includes(name)) && Number(port || 80) === localPort;
}

function isOwnAddress(address: string): boolean {
  const plain = address.replace(/^::ffff:/i, "").replace(/%.*$/, "");
  return (
    isLoopback(plain) ||
    Object.values(networkInterfaces()).some((list) => list?.some((own) => own.address === plain))
  );
}

function isLoopback(address: string): boolean {
  return address === "::1" || (address.startsWith("127.") && isIP(address) !== 0);
}

/** Names that a network gives to its machines. Nobody can buy one of them. */
const NETWORKS = ["", ".local", ".lan", ".home", ".home.arpa", ".internal", ".localdomain"];

function isOwnName(host: string | undefined): boolean {
  const name = nameIn(host ?? "");
  return isIP(name) !== 0 || ownNames().includes(name);
}

function ownNames(): string[] {
  const [own] = hostname().toLowerCase().split(".");
  return ["localhost", hostname().toLowerCase(), ...NETWORKS.map((network) => `${own}${network}`)];
}

/** Without the port. */
function nameIn(host: string): string {
  return host
    .toLowerCase()
    .replace(/:\d+$/, "")
    .replace(/^\[|\]$/g, "");
}
