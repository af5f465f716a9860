import { afterEach, expect, test, vi } from "vitest";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { audioBufferCache, fetchAudioBuffer, lengthOfSound, letGo } from "./audioFiles.ts";

afterEach(() => {
  vi.restoreAllMocks();
});

test("a sound that was let go is fetched no second time, and is there again for whoever looks for it", async () => {
  const serve = globalThis.fetch;
  const asked = vi.spyOn(globalThis, "fetch").mockImplementation((address) => serve(`/${address}`));
  project.currentProject = "demo-sounds";
  await reachMoment("opening");
  const { duration } = await fetchAudioBuffer("bell.wav");
  letGo("bell.wav");
  expect(audioBufferCache.size).toBe(0);
  expect(await lengthOfSound("bell.wav")).toBe(duration);
  expect(audioBufferCache.get("bell.wav")).toBeUndefined();
  await expect.poll(() => audioBufferCache.get("bell.wav")?.duration).toBe(duration);
  expect(asked).toHaveBeenCalledOnce();
});
