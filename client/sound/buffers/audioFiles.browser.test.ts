import { afterEach, expect, test, vi } from "vitest";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { audioBufferCache, fetchAudioBuffer, lengthOfSound, letGo } from "./audioFiles.ts";

afterEach(() => {
  vi.restoreAllMocks();
});

test("a project's sound is fetched once, also when it was let go or the score is opened anew", async () => {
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
  await reachMoment("opening");
  expect(audioBufferCache.has("bell.wav")).toBe(true);
  expect(asked).toHaveBeenCalledOnce();

  project.currentProject = "demo-low-water";
  await reachMoment("opening");
  expect(audioBufferCache.has("bell.wav")).toBe(false);
});
