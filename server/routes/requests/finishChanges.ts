import { setTimeout } from "node:timers/promises";
import type { FastifyInstance } from "fastify";

/** How long a server that ends still answers those who are saving. */
const PATIENCE_MS = 1000;

/** Ends what requests have begun to change before the server is gone: saves are written, broken uploads leave nothing. */
export function finishChanges(http: FastifyInstance): void {
  const running = new Set<Promise<unknown>>();
  const allEnded = async () => void (await Promise.allSettled(running));

  http.addHook("onRoute", (route) => {
    const { handler } = route;
    if ([route.method].flat().every((method) => method === "GET" || method === "HEAD")) return;
    route.handler = function (request, reply) {
      const change = Promise.resolve(handler.call(this, request, reply));
      running.add(change);
      const forget = () => running.delete(change);
      change.then(forget, forget);
      return change;
    };
  });
  http.addHook("preClose", async () => {
    await Promise.race([allEnded(), setTimeout(PATIENCE_MS, undefined, { ref: false })]);
  });
  http.addHook("onClose", allEnded);
}
