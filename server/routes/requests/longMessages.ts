import type { Socket } from "node:net";
import { UNDER_WAY } from "../../limits.ts";

const LOOK_MS = 1000;

/** By the connection on which a message is under way: how much had come before it. */
const before = new Map<Socket, number>();

/**
 * Whoever begins long messages on many connections, and ends none, would fill the memory. Once all that is under way is
 * too much, the longest have to go. To be told where a message begins, which for a page is as the last one ends.
 */
export function messageBegins(socket: Socket): void {
  if (!before.has(socket)) socket.once("close", forget);
  before.set(socket, socket.bytesRead);
}

export function messageEnds(socket: Socket): void {
  socket.off("close", forget);
  before.delete(socket);
}

function forget(this: Socket): void {
  before.delete(this);
}

function letGoOfLongest(): void {
  const held = Array.from(before, ([socket, start]) => ({ socket, size: socket.bytesRead - start }));
  for (const { socket } of longestOver(UNDER_WAY, held)) {
    console.warn("[server] A connection was let go: more messages are under way than the memory can hold.");
    socket.destroy();
  }
}

setInterval(letGoOfLongest, LOOK_MS).unref();

/** The largest ones, without which the rest is no more than `most`. */
export function longestOver<Held extends { readonly size: number }>(most: number, held: Held[]): Held[] {
  let sum = held.reduce((all, { size }) => all + size, 0);
  return held
    .sort((a, b) => b.size - a.size)
    .filter(({ size }) => {
      const isOver = sum > most;
      if (isOver) sum -= size;
      return isOver;
    });
}
