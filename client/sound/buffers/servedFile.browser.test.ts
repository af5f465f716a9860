import { afterEach, expect, test, vi } from "vitest";
import { fetchPart, ServedFile } from "./servedFile.ts";

afterEach(() => {
  vi.restoreAllMocks();
});

test("of a long file comes what is read, also after a while without a line, but never of another version", async () => {
  const bytes = Uint8Array.from({ length: 3_500_000 }, (_, index) => index % 251);
  let version = "one";
  let isLineDown = false;
  const asked: number[] = [];
  vi.spyOn(globalThis, "fetch").mockImplementation(async (_address, request) => {
    if (isLineDown) throw new TypeError("no network");
    const [, from = 0, to = 0] = (/(\d+)-(\d+)/.exec(new Headers(request?.headers).get("Range")!) ?? []).map(
      Number,
    );
    asked.push(from);
    return new Response(bytes.slice(from, to + 1), { status: 206, headers: { "Last-Modified": version } });
  });
  const file = new ServedFile("tape.wav", bytes.length, await fetchPart("tape.wav", 0));
  const read = async (from: number, to: number) => new Uint8Array(await file.slice(from, to).arrayBuffer());
  expect(await read(2_000_000, 2_200_000)).toEqual(bytes.slice(2_000_000, 2_200_000));
  expect(asked).toEqual([0, 2 ** 20, 2 * 2 ** 20]);

  isLineDown = true;
  setTimeout(() => (isLineDown = false), 100);
  expect(await read(3_400_000, 9e9)).toEqual(bytes.slice(3_400_000));

  version = "two";
  const other = new ServedFile("tape.wav", bytes.length, await fetchPart("tape.wav", 0));
  version = "three";
  await expect(other.slice(2_000_000, 2_000_001).arrayBuffer()).rejects.toThrow("no longer");
});
