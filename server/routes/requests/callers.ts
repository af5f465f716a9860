/** Who is asking: the rules that keep guests and foreign web pages out of the host's machine. */
import type { IncomingHttpHeaders, IncomingMessage } from "node:http";
import { isIP } from "node:net";
import { hostname, networkInterfaces } from "node:os";

/**
 * Whether a request seems to come from the machine that runs the server. The name it was sent to counts too: a web
 * page elsewhere can point a name of its own at this machine.
 */
export function isFromThisMachine(request: Pick<IncomingMessage, "headers" | "socket">): boolean {
  const { host, "x-forwarded-for": forwarded } = request.headers;
  // Behind a proxy on this machine every client seems to be local; then all of its addresses must be.
  const addresses = [request.socket.remoteAddress ?? "", ...String(forwarded ?? "").split(/\s*,\s*/)];
  return (
    addresses.every((address, at) => (at > 0 && address === "") || isOwnAddress(address)) && isOwnName(host)
  );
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

function isOwnAddress(address: string): boolean {
  const plain = address.replace(/^::ffff:/i, "").replace(/%.*$/, "");
  if (plain === "::1" || plain.startsWith("127.")) return isIP(plain) !== 0;
  return Object.values(networkInterfaces()).some((list) => list?.some((own) => own.address === plain));
}

/** Names that a network gives to its machines. Nobody can buy one of them. */
const NETWORKS = ["", ".local", ".lan", ".home", ".home.arpa", ".internal", ".localdomain"];

function isOwnName(host: string | undefined): boolean {
  const name = nameIn(host ?? "");
  const [own] = hostname().toLowerCase().split(".");
  const names = ["localhost", hostname().toLowerCase(), ...NETWORKS.map((network) => `${own}${network}`)];
  return isIP(name) !== 0 || names.includes(name);
}

/** Without the port. */
function nameIn(host: string): string {
  return host
    .toLowerCase()
    .replace(/:\d+$/, "")
    .replace(/^\[|\]$/g, "");
}
