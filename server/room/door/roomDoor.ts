import type { IncomingMessage, Server } from "node:http";
import type { Socket } from "node:net";
import { type WebSocket, WebSocketServer } from "ws";
import { isProjectName } from "../../../common/projectName.ts";
import { PAGES, WAITING } from "../../limits.ts";
import { isForeignPage, isFromThisMachine, isSentHere } from "../../routes/requests/callers.ts";
import { messageBegins } from "../../routes/requests/longMessages.ts";
import type { Arriving } from "../ensemble/ensembles.ts";
import type { Line } from "../people/company.ts";
import type { Room } from "../room.ts";
import { hearInTurns, openTurn, type Turn } from "./hearInTurns.ts";

const MEGABYTE = 2 ** 20;
const PING_MS = 5000;
/** Pings that a page may leave unanswered before it is let go: a tablet that vanished must not go on leading the room. */
const MOST_UNANSWERED = 2;
/** Bytes a ms of the slowest network that counts: there, a page hears a ping only behind all that was sent before. */
const SLOWEST = 200;

/** Lets pages into the room by WebSocket, on the port and address of the HTTP server. */
export function openRoomDoor(server: Server, room: Pick<Room, "join">, proxy?: URL): { close(): void } {
  const door = new WebSocketServer({
    server,
    path: "/",
    maxPayload: WAITING,
    verifyClient({ req }, answer) {
      const isWelcome = isSentHere(req.headers, proxy) && !isForeignPage(req.headers, proxy);
      const isFull = (devices.get(deviceOf(req))?.pages ?? 0) >= PAGES;
      answer(isWelcome && !isFull, isWelcome ? 429 : 403);
    },
  });
  /** How many pages each device has here, and the time that they share. */
  const devices = new Map<string, { pages: number; readonly turn: Turn }>();
  const unanswered = new WeakMap<WebSocket, number>();
  /** Until when a page may still be receiving a long list. */
  const busyUntil = new WeakMap<WebSocket, number>();
  /** How to end the connection of a page, by the name it gives itself. */
  const pages = new Map<string, () => void>();

  door.on("connection", (socket, request) => {
    const packets = gatherWrites(request.socket);
    const address = new URL(request.url ?? "/", "ws://room").searchParams;
    const page = address.get("page");
    // A page that comes back on a new line has gone on since: what the old one may still deliver is out of date.
    if (page) pages.get(page)?.();
    const device = deviceOf(request);
    const here = devices.get(device) ?? { pages: 0, turn: openTurn() };
    devices.set(device, here);
    here.pages++;
    const line: Line = {
      isHost: isFromThisMachine(request),
      device,
      send(frame) {
        if (socket.readyState !== socket.OPEN) return;
        if (socket.bufferedAmount > WAITING) {
          console.warn("[WS] A page that does not read what it is sent was let go.");
          socket.terminate();
          return;
        }
        packets.hold();
        socket.send(frame, { binary: false });
        if (frame.length > MEGABYTE / 4) {
          const now = performance.now();
          busyUntil.set(socket, Math.max(now, busyUntil.get(socket) ?? 0) + frame.length / SLOWEST);
        }
      },
      flush: packets.release,
      isBehind: () => socket.bufferedAmount > MEGABYTE,
    };
    const visit = room.join(line, readArriving(address));
    let isHere = true;
    const leave = () => {
      if (!isHere) return;
      isHere = false;
      if (page && pages.get(page) === end) pages.delete(page);
      visit.leave();
    };
    const end = () => {
      leave();
      socket.terminate();
    };
    if (page) pages.set(page, end);
    const inTurn = hearInTurns(socket, here.turn, visit.holdUp);
    // Somebody may send hundreds of thousands of pings in a second.
    socket.on("ping", () => inTurn(() => {}, 0));
    socket.on("pong", () => inTurn(() => unanswered.delete(socket), 0));
    messageBegins(request.socket);
    socket.on("message", (data, isBinary) => {
      messageBegins(request.socket);
      const frame = data as Buffer;
      // Only text frames are known to be text, and others receive the very bytes.
      inTurn(() => isHere && !isBinary && void visit.receive(frame), frame.length);
    });
    socket.on("close", () => {
      if (--here.pages === 0) devices.delete(device);
      inTurn(leave);
    });
    // A close follows every error.
    socket.on("error", (error) => console.warn("[WS] Connection failed:", error.message));
  });

  const pinging = setInterval(() => {
    for (const socket of door.clients) {
      const pings = unanswered.get(socket) ?? 0;
      const isReceiving = performance.now() < (busyUntil.get(socket) ?? 0);
      // The answer may be among what is left unread for a while.
      if (pings >= MOST_UNANSWERED && !isReceiving && !socket.isPaused) socket.terminate();
      else socket.ping();
      unanswered.set(socket, pings + 1);
    }
  }, PING_MS);

  return {
    close() {
      clearInterval(pinging);
      for (const socket of door.clients) socket.terminate();
      door.close();
    },
  };
}

function deviceOf({ socket }: IncomingMessage): string {
  return socket.remoteAddress ?? "";
}

/** What the page has to do with a project, if it says so: its first word from the room is of that one then. */
function readArriving(address: URLSearchParams): Arriving | null {
  const [opens, plays, beside] = ["opens", "plays", "beside"].map((how) => address.get(how));
  if (isProjectName(opens)) return { opens };
  if (isProjectName(plays)) {
    const lastHeard = Number.parseFloat(address.get("heard") ?? "");
    return Number.isFinite(lastHeard) ? { plays, lastHeard } : { plays };
  }
  return isProjectName(beside) ? { beside } : null;
}

/** What is written to a page in one turn of the event loop leaves together: the more the room says, the more this saves. */
function gatherWrites(tcp: Socket) {
  let isHolding = false;

  function release(): void {
    if (!isHolding) return;
    isHolding = false;
    tcp.uncork();
  }

  return {
    hold(): void {
      if (isHolding) return;
      isHolding = true;
      tcp.cork();
      setImmediate(release);
    },
    release,
  };
}
