import { promisify } from "node:util";
import { constants, gzip } from "node:zlib";
import type { FastifyInstance, FastifyRequest } from "fastify";

const compress = promisify(gzip);
const WORTH_IT = 16 * 1024;

/** Sends long JSON compressed, such as the presets of many pads. */
export function compressReplies(http: FastifyInstance): void {
  http.addHook("onSend", async (request, reply, payload) => {
    if (typeof payload !== "string" || payload.length < WORTH_IT || !acceptsGzip(request)) return payload;
    reply.headers({ "content-encoding": "gzip", vary: "accept-encoding" }).removeHeader("content-length");
    return compress(payload, { level: constants.Z_BEST_SPEED });
  });
}

export function acceptsGzip({ headers }: Pick<FastifyRequest, "headers">): boolean {
  return /\bgzip\b(?!\s*;\s*q=0(\.0*)?\s*(,|$))/.test(String(headers["accept-encoding"] ?? ""));
}
