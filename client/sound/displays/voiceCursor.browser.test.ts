import { afterEach, expect, test } from "vitest";
import { runFrame } from "../../core/frame.ts";
import "../../cues/audio/audio.ts";
import { registerSingleCue } from "../../engine/registerCue.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { stopAllSounds } from "../../engine/sounds.ts";
import { audioBufferCache } from "../buffers/audioFiles.ts";
import "../soundCues.ts";
import type { AudioVoice } from "../voices/audioVoice.ts";
import { handleAudioCue } from "../voices/playAudio.ts";
import { activeAudioCues } from "../voices/voices.ts";
import { getWaveform } from "./waveform.ts";

/** Long enough that nothing ends by itself. */
const tone = new AudioBuffer({ length: 480_000, sampleRate: 48_000 });
tone.getChannelData(0).fill(0.1);

afterEach(() => {
  stopAllSounds(0);
  getWaveform("tone")?.scope.dispose();
});

async function open(drawing: string): Promise<SVGSVGElement> {
  audioBufferCache.set("tone.wav", tone);
  const svg = await openScore(drawing);
  await frames(1);
  return svg;
}

async function frames(count: number): Promise<void> {
  for (let frame = 0; frame < count; frame++) await runFrame(performance.now());
}

/** Where the lines of voices stand on an element, as shares of its width. */
function linesOn(target: Element): number[] {
  const { left, width } = target.getBoundingClientRect();
  const lines = target.parentElement!.querySelectorAll(".velmora-waveform line");
  return Array.from(lines, (line) => {
    const box = line.getBoundingClientRect();
    return (box.left + box.width / 2 - left) / width;
  });
}

const field = (cue: string) =>
  `<rect id="field" x="200" y="20" width="500" height="60" data-velmora="${cue}"/>`;

test("a line stands where its voice is heard, and a paused voice goes on from where the line is dragged", async () => {
  const svg = await open(field("audio(src:tone, in:2, out:8, speed:-1)"));
  const rect = svg.querySelector("#field")!;
  expect(linesOn(rect)).toEqual([]);
  await handleAudioCue({ src: "tone", in: 2, out: 8, speed: -1 }, { element: rect });
  const voice = activeAudioCues.get("tone") as AudioVoice;
  await frames(2);
  expect(linesOn(rect)[0]).toBeCloseTo(0.8, 1);

  voice.pause();
  await frames(1);
  const grip = svg.querySelector(".waveform-cursor-draggable")!;
  const { left, top, width } = rect.getBoundingClientRect();
  const point = (type: string, on: EventTarget, clientX: number) =>
    on.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, clientY: top + 5, pointerId: 1 }));
  for (const [share, reached] of [
    [0.5, 0.5],
    // Only within the part that it plays.
    [0.1, 0.2],
  ] as const) {
    point("pointerdown", grip, left + width);
    point("pointermove", window, left + share * width);
    point("pointerup", window, left + share * width);
    await frames(1);
    expect(linesOn(rect)[0]).toBeCloseTo(reached, 2);
    expect(voice.place?.seconds).toBeCloseTo(reached * 10, 1);
  }
  voice.resume();
  expect(grip.isConnected).toBe(false);
  voice.stop(1);
  expect(linesOn(rect)).toEqual([]);
});

test("each of several voices has a line and a contour in its own colour, guests of other cues as well", async () => {
  const svg = await open(field("audio(src:tone, poly:0)"));
  const rect = svg.querySelector("#field")!;
  const shown = () =>
    Array.from(svg.querySelectorAll<SVGElement>("polyline"), (line) => line)
      .filter((line) => line.getClientRects().length > 0)
      .map(({ style }) => style.stroke);
  const bells = { poly: 0, audioObjectType: "bells" };
  for (const order of [bells, bells, { uid: "guest", waveform: "tone" }])
    await handleAudioCue({ src: "tone", ...order }, { element: "uid" in order ? null : rect });
  await frames(2);
  expect(svg.querySelector("text")?.textContent).toContain("bells");
  const colors = Array.from(svg.querySelectorAll<SVGElement>("line"), ({ style }) => style.stroke);
  expect(new Set(colors).size).toBe(3);
  expect(shown()).toEqual(colors.flatMap((color) => [color, color]));

  registerSingleCue(rect);
  await frames(3);
  expect(linesOn(rect)).toHaveLength(3);
  stopAllSounds(0);
  expect(linesOn(rect)).toEqual([]);
  expect(shown()).toHaveLength(2);
});

test("a sound without an element has a place in the middle of the window while it is heard", async () => {
  const svg = await open("");
  await handleAudioCue({ src: "tone" });
  await frames(3);
  const [rect] = svg.querySelectorAll("[data-live-audio]");
  expect(linesOn(rect!)).toHaveLength(1);
  stopAllSounds(0);
  expect(svg.querySelector("[data-live-audio], .velmora-waveform")).toBeNull();
});
