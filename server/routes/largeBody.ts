import type { Readable } from "node:stream";
import { makeSteps } from "../projects/steps.ts";
import { Refusal } from "./refusal.ts";

/**
 * Reads a body of many megabytes, each piece put in its place as it arrives: joining them all at the end would
 * hold up the room's clock.
 */
export async function readLargeBody(pieces: Readable, expected: number, limit: number): Promise<Buffer> {
  let body = Buffer.allocUnsafeSlow(Math.min(expected, limit));
  const step = makeSteps();
  let size = 0;
  for await (const piece of pieces as AsyncIterable<Buffer>) {
    if (size + piece.length > limit) throw new Refusal(413, "That is too large for the server.");
    if (size + piece.length > body.length) body = Buffer.concat([body], 2 * (size + piece.length));
    size += piece.copy(body, size);
    await step();
  }
  return body.subarray(0, size);
}
