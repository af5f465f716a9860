import { expect, test, vi } from "vitest";
import { type AudioRequest, playsIn } from "./audioRequest.ts";
import { AudioVoice } from "./audioVoice.ts";
import { readLive } from "./playAudio.ts";

const RATE = 48_000;
/** Seconds. */
const TICK = 0.05;

/** Both channels of what a voice plays of a file, to the sample. */
async function render(request: AudioRequest, file: AudioBuffer, seconds = 1): Promise<Float32Array[]> {
  const stage = new OfflineAudioContext(2, seconds * RATE, RATE);
  const voice = new AudioVoice({
    uid: "voice",
    live: readLive(request, "file.wav", file),
    plays: playsIn(request.loop),
    effects: request,
    output: stage.destination,
  });
  // The page's timers go on with the audio clock.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  for (let time = TICK; time < seconds; time += TICK) {
    void stage.suspend(time).then(() => {
      vi.advanceTimersByTime(TICK * 1000);
      void stage.resume();
    });
  }
  voice.start();
  const heard = await stage.startRendering();
  vi.useRealTimers();
  return [heard.getChannelData(0), heard.getChannelData(1)];
}

/** A second of this level, or one that rises from 0 to 1. */
function fileOf(level: number | "rising", seconds = 1): AudioBuffer {
  const file = new AudioBuffer({ length: seconds * RATE, sampleRate: RATE });
  file.getChannelData(0).forEach((_, index, samples) => {
    samples[index] = level === "rising" ? index / samples.length : level;
  });
  return file;
}

const at = (samples: Float32Array, ...seconds: number[]) =>
  seconds.map((time) => Number(samples[Math.round(time * RATE)]!.toFixed(3)));

test.each<[string, AudioRequest, number[]]>([
  ["as it is", {}, [0, 0.25, 0.5, 0.75]],
  ["its level", { amp: 0.5 }, [0, 0.125, 0.25, 0.375]],
  ["backwards", { speed: -1 }, [1, 0.75, 0.5, 0.25]],
  ["twice as fast", { speed: 2 }, [0, 0.5, 0, 0]],
  ["a part of it", { in: 0.5, out: 0.75 }, [0.5, 0, 0, 0]],
  ["the same part backwards", { in: 0.5, out: 0.75, speed: -1 }, [0.75, 0, 0, 0]],
  ["a length wins over an end", { in: 0.25, out: 0.3, seg: 0.5 }, [0.25, 0.5, 0, 0]],
  ["an end beyond the file", { in: 0.5, out: 9 }, [0.5, 0.75, 0, 0]],
  ["a beginning beyond the file", { in: 9 }, [0.99, 0, 0, 0]],
  ["a loop without a gap", { in: 0.1, out: 0.3, loop: 3 }, [0.1, 0.15, 0.2, 0]],
])("plays %s", async (_, request, levels) => {
  const [left] = await render(request, fileOf("rising"));
  expect(at(left!, 0, 0.25, 0.5, 0.75)).toEqual(levels);
});
