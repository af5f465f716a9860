import { createReadStream } from "node:fs";
import { Readable } from "node:stream";
import { setImmediate } from "node:timers/promises";
import type { FastifyReply, FastifyRequest } from "fastify";
import { SENT } from "../../limits.ts";
import { isPacked, unpackInPieces } from "../../projects/score/packedDrawing.ts";
import { readByteRange } from "./byteRange.ts";
import { acceptsGzip } from "./compressReplies.ts";
import { contentTypeOf } from "./contentTypes.ts";
import { type FileVersion, LARGEST_HELD, RecentFiles } from "./recentFiles.ts";

const recent = new RecentFiles();

/**
 * Answers GET and HEAD for one file: 304 where nothing changed, one byte range, texts compressed. Browsers ask each
 * time whether it has changed, unless the reply says already how long it holds.
 */
export async function sendFile(
  request: FastifyRequest,
  reply: FastifyReply,
  file: FileVersion,
  content = contentTypeOf(file.path),
): Promise<FastifyReply> {
  const etag = versionName(file, content.text);
  reply.headers({
    "cache-control": reply.getHeader("cache-control") ?? "no-cache",
    "last-modified": new Date(file.modified).toUTCString(),
    // The usual header tells no two saves of one second apart.
    "saved-at": Math.floor(file.modified),
    etag,
    "x-content-type-options": "nosniff",
    "accept-ranges": "bytes",
    ...(content.text ? { vary: "accept-encoding" } : {}),
    // Anybody may upload a drawing: opened by itself, its scripts would have the rights of this server's pages.
    ...(content.type === "image/svg+xml" ? { "content-security-policy": "sandbox allow-same-origin" } : {}),
  });
  if (isUnchanged(request, etag, file.modified)) return reply.code(304).send();

  const range = readByteRange(wantedRange(request, etag, file.modified), file.size);
  if (range.kind === "outside") {
    reply.header("content-range", `bytes */${file.size}`);
    return reply.code(416).send({ error: "That part lies outside the file." });
  }
  reply.type(content.type);
  if (range.kind === "part") {
    reply.code(206).header("content-range", `bytes ${range.start}-${range.end}/${file.size}`);
    return sendBytes(request, reply, file, range.start, range.end + 1);
  }
  if (content.text && isFromMemory(reply, file) && acceptsGzip(request)) {
    const bytes = await recent.compressed(file);
    reply.headers({ "content-encoding": "gzip", "content-length": bytes.length });
    return request.method === "HEAD" ? reply.send() : reply.send(inPieces(bytes));
  }
  return sendBytes(request, reply, file, 0, file.size);
}

/** What browsers know a version of a file by; of a text, they may hold it in another encoding. */
export function versionName({ size, modified }: Omit<FileVersion, "path">, isText: boolean): string {
  return `${isText ? "W/" : ""}"${size.toString(36)}-${Math.floor(modified).toString(36)}"`;
}

/** `end` is the place behind the last byte. */
async function sendBytes(
  request: FastifyRequest,
  reply: FastifyReply,
  file: FileVersion,
  start: number,
  end: number,
): Promise<FastifyReply> {
  reply.header("content-length", end - start);
  if (request.method === "HEAD") return reply.send();
  if (!isFromMemory(reply, file)) {
    const pieces = isPacked(file.path)
      ? Readable.from(unpackInPieces(file.path, start, end), { highWaterMark: 1 })
      : createReadStream(file.path, { start, end: end - 1 });
    return reply.send(pieces);
  }
  const bytes = (await recent.plain(file)).subarray(start, end);
  // An editor may have saved since the file was looked at.
  return reply.header("content-length", bytes.length).send(inPieces(bytes));
}

/** The files that are just being sent from memory. */
const sent = new Map<FastifyReply["raw"], FileVersion>();

/** Whoever asks for much and reads nothing must not fill the memory: what is too much comes from the disk piece by piece. */
function isFromMemory({ raw }: FastifyReply, file: FileVersion): boolean {
  if (file.size > LARGEST_HELD) return false;
  if (sent.has(raw)) return true;
  const files = new Map([...sent.values(), file].map(({ path, size }) => [path, size]));
  if ([...files.values()].reduce((sum, size) => sum + size) > SENT) return false;
  sent.set(raw, file);
  raw.once("close", () => sent.delete(raw));
  return true;
}

const PIECE = 2 ** 17;

/** A large score goes to a whole room at once. Between pieces the room's clock has its turn. */
export function inPieces(bytes: Buffer): Buffer | Readable {
  if (bytes.length <= PIECE) return bytes;
  return Readable.from(
    (async function* () {
      for (let at = 0; at < bytes.length; at += PIECE) {
        yield bytes.subarray(at, at + PIECE);
        await setImmediate();
      }
    })(),
    { highWaterMark: 1 },
  );
}

export function isUnchanged(request: FastifyRequest, etag: string, modified: number): boolean {
  const known = request.headers["if-none-match"];
  if (known !== undefined) {
    const bare = etag.replace(/^W\//, "");
    return known.split(",").some((tag) => tag.trim() === "*" || tag.trim().replace(/^W\//, "") === bare);
  }
  return wholeSeconds(modified) <= Date.parse(request.headers["if-modified-since"] ?? "");
}

/** With "If-Range" a part is wanted only of the version that the client already holds in part. */
function wantedRange(request: FastifyRequest, etag: string, modified: number): string | undefined {
  const condition = request.headers["if-range"];
  const same =
    condition === undefined || condition === etag || Date.parse(`${condition}`) === wholeSeconds(modified);
  return same ? request.headers.range : undefined;
}

function wholeSeconds(time: number): number {
  return Math.floor(time / 1000) * 1000;
}
