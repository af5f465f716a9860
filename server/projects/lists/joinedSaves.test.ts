import { expect, test, vi } from "vitest";
import { joinSaves, SaveAwaits } from "./joinedSaves.ts";

test("a save that another program holds up is tried again by itself as soon as that must be over", async () => {
  vi.useFakeTimers();
  const save = vi
    .fn()
    .mockRejectedValueOnce(new SaveAwaits("half written", 5000))
    .mockResolvedValue(undefined);
  joinSaves(save, { join: 100, retry: 30_000 })
    .request("Tide")
    .catch(() => {});
  await vi.advanceTimersByTimeAsync(4900);
  expect(save).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(400);
  expect(save).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
