/** Large drawings that are kept for later lie compressed, as ".svgz" files. Drawing programs open those, too. */
import { open, readFile } from "node:fs/promises";
import { promisify } from "node:util";
import { constants, gunzip, gzip } from "node:zlib";

// Both work on threads of their own: the room's clock goes on meanwhile.
const compress = promisify(gzip);
const decompress = promisify(gunzip);

const WORTH_IT = 16 * 1024;
/** More is no drawing that anything could read, but a small file made to fill this machine's memory. */
const LARGEST = 2 ** 29;

export function isPacked(path: string): boolean {
  return /\.svgz$/i.test(path);
}

export function isWorthPacking({ size }: { readonly size: number }): boolean {
  return size >= WORTH_IT;
}

export function packDrawing(drawing: Buffer): Promise<Buffer> {
  return compress(drawing, { level: constants.Z_BEST_SPEED });
}

/** The drawing in a file, be it packed or not. */
export async function readUnpacked(path: string): Promise<Buffer> {
  const bytes = await readFile(path);
  return isPacked(path) ? decompress(bytes, { maxOutputLength: LARGEST }) : bytes;
}

/** The size of the drawing in a packed file, which stands in its last four bytes. */
export async function unpackedSize(path: string): Promise<number> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4), 0, 4, Math.max(0, size - 4));
    return bytesRead === 4 ? buffer.readUInt32LE() : 0;
  } finally {
    await file.close();
  }
}
