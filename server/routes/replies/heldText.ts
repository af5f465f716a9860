import { promisify } from "node:util";
import { constants, gzip } from "node:zlib";
import type { FastifyReply, FastifyRequest } from "fastify";
import { acceptsGzip } from "./compressReplies.ts";
import { inPieces, isUnchanged } from "./sendFile.ts";

const compress = promisify(gzip);

/** A long JSON text that a whole room asks for at once: it is compressed once, and who has it gets a 304. */
export class HeldText {
  private readonly text: Buffer;
  /** Milliseconds since the epoch. */
  private readonly written: number;
  private compressed: Promise<Buffer> | undefined;

  constructor(text: Buffer, written: number) {
    this.text = text;
    this.written = written;
  }

  async send(request: FastifyRequest, reply: FastifyReply): Promise<FastifyReply> {
    const etag = `W/"${this.written.toString(36)}-${this.text.length.toString(36)}"`;
    reply.headers({ etag, "cache-control": "no-cache", vary: "accept-encoding" });
    if (isUnchanged(request, etag, this.written)) return reply.code(304).send();
    reply.type("application/json; charset=utf-8");
    if (!acceptsGzip(request)) return reply.send(inPieces(this.text));
    this.compressed ??= compress(this.text, { level: constants.Z_BEST_SPEED });
    return reply.header("content-encoding", "gzip").send(inPieces(await this.compressed));
  }
}
