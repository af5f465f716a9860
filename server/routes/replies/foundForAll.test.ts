import { expect, test } from "vitest";
import { foundForAll } from "./foundForAll.ts";

test("who asks together is told the same, and who asks later what is so by then", async () => {
  let looks = 0;
  let now = "old";
  const ask = foundForAll(async () => {
    looks++;
    const seen = now;
    await new Promise(setImmediate);
    if (seen === "broken") throw new Error(seen);
    return seen;
  });
  const first = [ask(), ask()];
  await Promise.resolve();
  await Promise.resolve();
  now = "new";
  const later = [ask(), ask(), ask()];
  expect(await Promise.all([...first, ...later])).toEqual(["old", "old", "new", "new", "new"]);
  expect(looks).toBe(2);
  now = "broken";
  await expect(ask()).rejects.toThrow("broken");
  now = "mended";
  expect(await ask()).toBe("mended");
});
