import { expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { audioBufferCache, forgetAudioFile } from "../../sound/buffers/audioFiles.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { masterOutput } from "../../sound/graph/buses.ts";
import { activeAudioCues } from "../../sound/voices/voices.ts";
import "../../sound/soundCues.ts";
import "./audio.ts";

/** The loudest sample that leaves the bus now. */
function level(): number {
  const samples = new Float32Array(2048);
  meter.getFloatTimeDomainData(samples);
  return Math.max(...samples.map(Math.abs));
}

const meter = new AnalyserNode(sharedAudioCtx);
masterOutput.connect(meter);

test("a file sounds as the playhead meets its cue, and fades as it leaves it", async () => {
  const tone = new AudioBuffer({ length: 96_000, sampleRate: 48_000 });
  tone.getChannelData(0).fill(0.5);
  audioBufferCache.set("tone.wav", tone);
  await openScore(`<rect x="100" width="50" height="20" data-velmora="audio(src:tone, fadeOut:0.1)"/>`);
  expect(level()).toBe(0);
  play(120);
  expect([...activeAudioCues.keys()]).toEqual(["tone"]);
  await expect.poll(level).toBeCloseTo(0.5);
  play(160);
  expect(activeAudioCues.size).toBe(0);
  await expect.poll(level).toBe(0);
});

test("a file that is written again is heard and drawn anew", async () => {
  const step = (end: number) => {
    const sound = new AudioBuffer({ length: 96_000, sampleRate: 48_000 });
    sound.getChannelData(0).fill(1, 0, end);
    return sound;
  };
  audioBufferCache.set("take.wav", step(96_000));
  const svg = await openScore(`<rect width="200" height="90" data-velmora="audio(src:take)"/>`);
  await runFrame(performance.now());
  const lastPoint = () => svg.querySelector("polyline")?.getAttribute("points")?.split(",").at(-1);
  const before = lastPoint();
  const again = step(100);
  vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(new Response(new ArrayBuffer(0)));
  vi.spyOn(sharedAudioCtx, "decodeAudioData").mockResolvedValueOnce(again);
  forgetAudioFile("take.wav");
  await expect.poll(lastPoint).not.toBe(before);
  expect(audioBufferCache.get("take.wav")).toBe(again);
});
