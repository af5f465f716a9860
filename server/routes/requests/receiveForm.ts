import { createReadStream, createWriteStream } from "node:fs";
import { realpath, rm, stat, statfs } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import multipart from "@fastify/multipart";
import type { FastifyInstance, FastifyRequest } from "fastify";
import { REQUESTED } from "../../limits.ts";
import { rename } from "../../projects/rename.ts";
import { replaceFile } from "../../projects/replaceFile.ts";
import { unfinishedIn } from "../../projects/unfinished.ts";
import { isSameFile } from "../../projects/uploadedOver.ts";
import { Refusal } from "./refusal.ts";

export interface ReceivedForm {
  /** The name that the client gave the file, without folders. */
  readonly fileName: string;
  readonly fields: ReadonlyMap<string, string>;
  /** Bytes. */
  readonly size: number;
  /** Whether a file holds the same already. */
  isAt(path: string): Promise<boolean>;
  /** Gives the file its place, over a file that lies there. */
  placeAt(path: string): Promise<void>;
}

/** Adds routes that take forms. Elsewhere a form is refused before its body is read. */
export function withForms(http: FastifyInstance, addRoutes: (http: FastifyInstance) => void): void {
  http.register(async (scope) => {
    await scope.register(multipart, {
      limits: { fileSize: REQUESTED.file, files: 1, fields: 10, fieldSize: 10_000 },
    });
    addRoutes(scope);
  });
}

/**
 * The file may come before the fields that say where it goes, so it lands under a hidden name in `folder` and
 * gets its place once the form has ended. A form that breaks off leaves nothing.
 */
export async function receiveForm<Result>(
  request: FastifyRequest,
  filePart: string,
  folder: string,
  use: (form: ReceivedForm) => Promise<Result>,
): Promise<Result> {
  if (!request.isMultipart()) throw new Refusal(415, "The request must be a form with a file.");
  await refuseWithoutRoom(request, folder);
  const temporary = unfinishedIn(folder);
  try {
    const { fileName, fields } = await readParts(request, filePart, temporary).catch((error) => {
      // Errors of the system and of the limits have codes; what is left is a form cut short.
      throw error instanceof Error && !("code" in error)
        ? new Refusal(400, "The upload broke off. Nothing was changed.")
        : error;
    });
    if (!fileName) throw new Refusal(400, "The form holds no file.");
    return await use({
      fileName,
      fields,
      size: (await stat(temporary)).size,
      isAt: (path) => isSameFile(temporary, path),
      placeAt: (path) => place(temporary, path),
    });
  } finally {
    await rm(temporary, { force: true });
  }
}

async function refuseWithoutRoom({ headers }: FastifyRequest, folder: string): Promise<void> {
  const { blocks, bavail, bsize } = await statfs(folder);
  const size = Number(headers["content-length"] ?? REQUESTED.file);
  // Some drives of a network do not say how large they are.
  if (blocks > 0 && bavail * bsize - size < REQUESTED.diskLeft)
    throw new Refusal(
      507,
      "The disk of the server's computer has no room for this file. Nothing was changed.",
    );
}

async function readParts(request: FastifyRequest, filePart: string, target: string) {
  const fields = new Map<string, string>();
  let fileName: string | undefined;
  for await (const part of request.parts()) {
    if (part.type === "field") fields.set(part.fieldname, String(part.value));
    else if (part.fieldname !== filePart) part.file.resume();
    else {
      fileName = part.filename;
      await pipeline(part.file, createWriteStream(target, { flush: true }));
    }
  }
  return { fileName, fields };
}

async function place(temporary: string, path: string): Promise<void> {
  const target = await realpath(path).catch(() => path);
  await rename(temporary, target).catch((error: NodeJS.ErrnoException) => {
    // A linked folder may lie on another disk.
    if (error.code !== "EXDEV") throw error;
    return replaceFile(target, createReadStream(temporary));
  });
}
