import type { Readable } from "node:stream";
import { makeSteps } from "../../projects/steps.ts";
import { Refusal, TOO_LARGE } from "./refusal.ts";

/** Bytes. Memory outside these bounds is not kept: Node shares small pieces among many, and the largest are rare. */
const KEPT = { least: 2 ** 20, most: 2 ** 25 };

/**
 * The memory of the last body, for the next one: whoever draws sends a long list with each stroke, and the system
 * hands out fresh megabytes so slowly that the room's clock would be late.
 */
let spare: Buffer | null = null;

/** Reads a body of many megabytes and puts each piece in place: joining all at the end would hold up the room's clock. */
export async function readLargeBody(pieces: Readable, expected: number, limit: number): Promise<Buffer> {
  let body = takeMemory(Math.min(expected, limit));
  const step = makeSteps();
  let size = 0;
  for await (const piece of pieces as AsyncIterable<Buffer>) {
    if (size + piece.length > limit) throw new Refusal(413, TOO_LARGE);
    if (size + piece.length > body.length) body = Buffer.concat([body], 2 * (size + piece.length));
    size += piece.copy(body, size);
    await step();
  }
  return body.subarray(0, size);
}

/** Lets the next body take the place of this one, which nobody may read any more. */
export function giveBack({ buffer }: Buffer): void {
  if (buffer.byteLength >= KEPT.least && buffer.byteLength <= KEPT.most) spare = Buffer.from(buffer);
}

/** With some to spare, since a list that is drawn in grows. */
function takeMemory(size: number): Buffer {
  const known = spare;
  if (!known || known.length < size) return Buffer.allocUnsafeSlow(Math.ceil(size * 1.1));
  spare = null;
  return known;
}
