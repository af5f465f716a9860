/*
 * Checks the bytes that `encodeWAV` writes, samples and header apart, as hex text with the lowest
 * byte first.
 */
import { expect, test } from "vitest";
import { type BitDepth, encodeWAV } from "./encodeWAV.ts";

async function write(channels: readonly (readonly number[])[], rate: number, bits?: BitDepth) {
  const file = encodeWAV(
    channels.map((samples) => new Float32Array(samples)),
    rate,
    bits,
  );
  const bytes = Buffer.from(await file.arrayBuffer());
  return { type: file.type, head: bytes.subarray(0, 44), samples: bytes.subarray(44).toString("hex") };
}

// At 16 bits 0.5 gives 16383.5, cut to 3fff; at 24 bits 4194303.5 is rounded up to 400000. Values
// beyond full scale are limited, except at 32 bits, where 1.5 stays, and NaN becomes 0 in whole
// numbers.
test.each([
  [16, [1, -1, 0.5, -0.5, 1.7, Number.NaN], "ff7f 0080 ff3f 00c0 ff7f 0000"],
  [24, [1, -1, 0.5, -0.5, -3, Number.NaN], "ffff7f 010080 000040 0100c0 010080 000000"],
  [32, [1.5, -0.25], "0000c03f 000080be"],
] as const)("samples of %i bits", async (bits, samples, written) => {
  expect((await write([samples], 48_000, bits)).samples).toBe(written.replaceAll(" ", ""));
});

test("channels lie side by side, and the head says what follows", async () => {
  const left = [0, 1];
  const right = [-1, 0];
  const { type, head, samples } = await write([left, right], 44_100);
  expect(type).toBe("audio/wav");
  // Frame by frame: left 0, right -1, then left 1, right 0.
  expect(samples).toBe("0000" + "0080" + "ff7f" + "0000");
  // Length, 16 bytes of format: whole numbers, 2 channels, rate, bytes a second, bytes a frame, bits; 8 bytes follow.
  expect(head.toString("hex")).toBe(
    "52494646 2c000000 57415645 666d7420 10000000 0100 0200 44ac0000 10b10200 0400 1000 64617461 08000000".replaceAll(
      " ",
      "",
    ),
  );
  expect((await write([left], 48_000, 32)).head.subarray(20, 22).toString("hex")).toBe("0300");
  // Without samples, the length is the header's 44 bytes less the first 8.
  expect((await write([[]], 48_000)).head.readUInt32LE(4)).toBe(36);
});
