import { afterEach, expect, test, vi } from "vitest";
import { jump, openScore } from "../../engine/scoreForTests.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import "../../cues/audio/audio.ts";
import { hideLoader, showLoader } from "../../ui/loadOverlay.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { readInTurn } from "./soundsAhead.ts";

afterEach(() => {
  vi.restoreAllMocks();
});

test("sounds are read in the order in which the playhead comes to them, from wherever it has jumped to", async () => {
  project.currentProject = "Tide";
  await reachMoment("opening");
  const deliver: (() => void)[] = [];
  const asked: string[] = [];
  vi.spyOn(globalThis, "fetch").mockImplementation((address) => {
    asked.push(String(address).split("/").at(-1)!);
    return new Promise((resolve) => deliver.push(() => resolve(new Response(new ArrayBuffer(1)))));
  });
  vi.spyOn(sharedAudioCtx, "decodeAudioData").mockImplementation(
    async () => new AudioBuffer({ length: 100, sampleRate: 48_000 }),
  );
  const cue = (x: number) => `<rect x="${x}" width="20" height="20" data-velmora="audio(src:at${x})"/>`;
  await openScore([900, 300, 700, 100, 200].map(cue).join(""));
  await expect.poll(() => asked).toEqual(["at100.wav", "at200.wav"]);
  jump(600);
  for (const next of ["at700.wav", "at900.wav", "at300.wav"]) {
    deliver.shift()?.();
    await expect.poll(() => asked.at(-1)).toBe(next);
  }
  for (const last of deliver) last();
});

test("the next score does not wait for a sound of the last one", async () => {
  showLoader("Tide");
  void readInTurn("of the last score.wav");
  await reachMoment("opening");
  hideLoader();
  await expect.poll(() => document.querySelector(".velmora-loader.visible")).toBeNull();
});
