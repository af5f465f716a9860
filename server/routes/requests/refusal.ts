import type { FastifyReply } from "fastify";
import { htmlPage } from "../replies/contentTypes.ts";
import { errorPage } from "../replies/errorPage.ts";

export const TOO_LARGE = "That is too large for the server.";

/** A request that cannot be done. The text is for the person who asked. */
export class Refusal extends Error {
  readonly statusCode: number;

  constructor(statusCode: number, message: string) {
    super(message);
    this.statusCode = statusCode;
  }
}

/** Answers with a text for the person who asked; the log has the rest. */
export function answerError(error: Error & { statusCode?: number; code?: string }, reply: FastifyReply) {
  const status = error.statusCode ?? 500;
  // A client that went away in the middle is no fault of the server's.
  if (status >= 500 && !reply.raw.destroyed)
    console.error(
      `[http] ${reply.request.method} ${reply.request.url} failed:`,
      error instanceof Refusal || explanations.has(error.code) ? error.message : error,
    );
  // Who still sends must be let finish, or the connection breaks before the reason arrives.
  reply.request.raw.resume();
  reply.removeHeader("connection").removeHeader("content-length").header("vary", "accept").code(status);
  const reason = explain(error);
  // Programs take whatever comes; somebody who opens an address asks for a page.
  return reply.request.headers.accept?.includes("text/html")
    ? reply.type(htmlPage.type).send(errorPage(reason))
    : reply.type("application/json; charset=utf-8").send({ ok: false, error: reason });
}

/** What is being written has a hidden name until it is whole: then the folder says more. */
function nameIn(path = ""): string {
  const name = path.split(/[/\\]/).findLast((part) => part !== "" && !part.startsWith("."));
  return name ? `"${name}"` : "That file";
}

/** By the codes of the system and of the HTTP library. "%s" is the file or folder that it was about. */
const explanations = new Map<string | undefined, string>(
  Object.entries({
    "ENOSPC EDQUOT": "The disk of the server's computer is full. Nothing was changed.",
    "EACCES EPERM": "The server may not read or write %s.",
    EROFS: "The server may not write %s: the disk is read-only.",
    "EIO ENXIO ENODEV ENOTCONN ESTALE ETIMEDOUT EHOSTDOWN": "That disk does not answer.",
    ENOENT: "%s is no longer there.",
    ENAMETOOLONG: "That name is too long.",
    EISDIR: "A folder of that name is in the way.",
    EEXIST: "That name is already taken.",
    ENOTDIR: "A file lies where a folder is needed.",
    EINVAL: "A folder cannot move into itself.",
    FST_REQ_FILE_TOO_LARGE: "That file is too large for the server. It takes up to 2 GB.",
    FST_ERR_CTP_BODY_TOO_LARGE: TOO_LARGE,
    FST_ERR_CTP_INVALID_MEDIA_TYPE: 'The request must be sent as "application/json".',
    FST_ERR_BAD_URL: "There is nothing at this address.",
  }).flatMap(([codes, text]) => codes.split(" ").map((code) => [code, text])),
);

/** A text fit to show. What only a developer understands goes to the log. */
export function explain(error: NodeJS.ErrnoException & { statusCode?: number; dest?: string }): string {
  const known = explanations.get(error.code);
  if (known) return known.replace("%s", nameIn(error.dest ?? error.path));
  const isTold = error.statusCode !== undefined || (error.constructor === Error && error.code === undefined);
  return isTold ? error.message : "Something went wrong on the server. Its log says what.";
}
