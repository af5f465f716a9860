import { createServer, type RequestListener, type Server } from "node:http";
import type { Socket } from "node:net";

/** Requests under way on one connection. Browsers wait for an answer before they ask for more on it. */
const MOST = 10;

/**
 * An HTTP server that lets go of a connection with more requests under way. Thousands fit into one packet, and all of them
 * would be begun at once: they would fill the memory.
 */
export function serveOneByOne(answer: RequestListener): Server {
  const underWay = new WeakMap<Socket, number>();
  const server = createServer((request, response) => {
    const { socket } = request;
    // What else was in the packet still comes.
    if (socket.destroyed) return;
    const count = (underWay.get(socket) ?? 0) + 1;
    underWay.set(socket, count);
    if (count > MOST) {
      socket.destroy();
      return;
    }
    response.once("close", () => underWay.set(socket, (underWay.get(socket) ?? 1) - 1));
    answer(request, response);
  });
  // A large file may take its time, and a page asks again after a while.
  server.requestTimeout = 0;
  server.keepAliveTimeout = 72_000;
  return server;
}
