import { expect, test } from "vitest";
import { rename } from "./rename.ts";

test.each([
  ["win32", "EPERM", 3, "done"],
  ["win32", "EBUSY", 1000, '"score.svg" is open in another program'],
  ["win32", "ENOSPC", 3, "ENOSPC"],
  ["linux", "EPERM", 3, "EPERM"],
] as const)("on %s, a file that answers %s %d times: %s", async (system, code, times, expected) => {
  let left: number = times;
  const attempt = async () => {
    if (left-- > 0) throw Object.assign(new Error(code), { code });
  };
  const outcome = await rename("a.tmp", "project/score.svg", { system, patienceMs: 200, attempt }).then(
    () => "done",
    (error: Error) => error.message,
  );
  expect(outcome).toContain(expected);
});
