/*
 * Checks cues that play one file of a folder at each hit: which file is chosen, what a hit
 * reports, what is drawn, and when the folder is listed again. Hits come from the playhead or from
 * direct calls to the handler, whose promise yields the values that were played. A replaced fetch
 * answers with the current content of files, so a test changes the folder by assigning to that
 * variable. Pools outlast a single hit and are emptied by the opening before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { stopAllSounds } from "../../engine/sounds.ts";
import type { CueAudioPool } from "../../parser/ast.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { forgetAudioFile } from "../../sound/buffers/audioFiles.ts";
import { audioPools } from "../../sound/pools/audioPools.ts";
import { handleAudioPoolCue } from "../../sound/pools/playPool.ts";
import "../../sound/soundCues.ts";
import type { AudioVoice } from "../../sound/voices/audioVoice.ts";
import { activeAudioCues } from "../../sound/voices/voices.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import "./audioPool.ts";

/** The sounds of a demo, and the server's list of them. */
let files: string[] = [];
/**
 * Kept before fetch is replaced, or the replacement would call itself for every sound file.
 */
const serve = globalThis.fetch;

beforeEach(async () => {
  files = ["huge.wav", "large.wav", "small.wav"];
  project.currentProject = "demo-sounds";
  vi.spyOn(globalThis, "fetch").mockImplementation(async (address) =>
    address === "/api/audio-list/demo-sounds/drops" ? Response.json({ files }) : serve(`/${address}`),
  );
  await reachMoment("opening");
});
afterEach(() => {
  stopAllSounds(0);
  vi.restoreAllMocks();
});

const field = (cue: string) => `<rect x="100" y="10" width="200" height="60" data-velmora="${cue}"/>`;
const playing = () => Array.from(activeAudioCues.values(), ({ filename }) => filename.split("/").at(-1));

function read(text: string): CueAudioPool {
  const cue = parseCueToAST(text);
  // Besides guarding against a misspelt cue, this narrows the type for the handler.
  if (cue?.type !== "cueAudioPool") throw new Error(`Not read: ${text}`);
  return cue;
}

test("each hit plays another file in the frame that meets it, and shows its own waves among those of the pool", async () => {
  const text = "audioPool(path:drops, mode:sequential, loop:0, poly:2)";
  const svg = await openScore(field(text));
  const rect = svg.querySelector("rect")!;
  const shown = () =>
    [...svg.querySelectorAll("polyline")].filter((line) => line.getClientRects().length > 0).length / 2;
  await vi.waitFor(async () => {
    await runFrame(performance.now());
    expect(shown()).toBe(3);
  });

  play(90, 120);
  // Read without any wait: with the waves drawn, the hit has to sound within the very step that
  // crosses the edge at 100.
  expect(playing()).toEqual(["huge.wav"]);
  await handleAudioPoolCue(read(text), rect);
  for (let frame = 0; frame < 3; frame++) await runFrame(performance.now());
  expect([playing(), shown()]).toEqual([["huge.wav", "large.wav"], 2]);
  await handleAudioPoolCue(read(text), rect);
  // With poly:2 a third hit is not refused; the oldest voice, huge.wav, makes room for it.
  expect(playing()).toEqual(["large.wav", "small.wav"]);

  play(310);
  expect([playing(), shown()]).toEqual([[], 3]);
  await reachMoment("opening");
  expect(audioPools.size).toBe(0);
});

test("a hit of another page is played as it was there, and never from outside the folder of sounds", async () => {
  await openScore("");
  const cue = read("audioPool(path:drops, loop:0, amp:0.1)");
  const synced = { syncedFile: "small.wav", syncedAmp: 0.5, syncedPan: -1, syncedSpeed: -2 };
  // The synced values win over the cue's own, so amp is 0.5 and not the written 0.1, and the
  // result repeats what was really played.
  expect(await handleAudioPoolCue(cue, null, synced)).toEqual({
    selectedFile: "small.wav",
    amp: 0.5,
    pan: -1,
    speed: -2,
  });
  const [voice] = activeAudioCues.values() as Iterable<AudioVoice>;
  expect(voice?._live).toMatchObject({ filename: "drops/small.wav", amp: 0.5, pan: -1, speed: -2 });
  const outside = { ...synced, syncedFile: "../../../other/audio/secret.wav" };
  // A path that climbs out of the folder yields null and starts no voice, even though it comes
  // with valid amp, pan and speed.
  expect(await handleAudioPoolCue(cue, null, outside)).toEqual({ selectedFile: null });
  expect(playing()).toEqual(["small.wav"]);
});

test("a single file plays as a pool does, whatever file another page names", async () => {
  await openScore("");
  const cue = read("audioPool(path:drops/huge.wav, singleFile:true, loop:0, uid:one)");
  expect(await handleAudioPoolCue(cue)).toMatchObject({ selectedFile: "huge.wav" });
  // The name from the other page is only handed back. What sounds is the file in the cue's path,
  // as the two voices of huge.wav below show, and no pool is made for it.
  expect(await handleAudioPoolCue(cue, null, { syncedFile: "b.wav" })).toMatchObject({
    selectedFile: "b.wav",
  });
  expect([playing(), audioPools.size]).toEqual([["huge.wav", "huge.wav"], 0]);
});

test("a stop reaches a hit whose folder is still being listed, and a folder is listed again as its files change", async () => {
  await openScore("");
  const cue = read("audioPool(path:drops, loop:0)");
  const hit = handleAudioPoolCue(cue);
  // Runs before the list has arrived, as the hit is not awaited until the next line. The hit then
  // has to give up instead of sounding late.
  stopAllSounds(0);
  expect([await hit, playing()]).toEqual([{ selectedFile: null }, []]);

  // The first hit may have left its pool behind; without it the next one has to ask for the list
  // again.
  audioPools.clear();
  const later = files;
  files = [];
  expect(await handleAudioPoolCue(cue)).toEqual({ selectedFile: null });
  files = later;
  // An empty list is not kept: the same cue finds the files as soon as there are some.
  expect(await handleAudioPoolCue(cue)).toMatchObject({ selectedFile: "huge.wav" });
  files = ["middle.wav"];
  // Changing the list alone is not enough for a pool that has its files. Forgetting one of them
  // makes the next hit list the folder again.
  forgetAudioFile("drops/huge.wav");
  expect(await handleAudioPoolCue(cue)).toMatchObject({ selectedFile: "middle.wav" });
});

test("without waveform a box says for a moment what each hit plays", async () => {
  const text = "audioPool(path:drops, waveform:none, amp:0.5, osc:1)";
  const svg = await openScore(field(text));
  const box = document.querySelector(".velmora-audio-overlay")!;
  const primed = box.textContent;
  // Timers are held before the hit, so that the one which restores the text is held as well and
  // can be run by hand.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await handleAudioPoolCue(read(text), svg.querySelector("rect"));
  // The written amp appears beside pan 0 and speed 1, the values of a hit whose cue names neither.
  expect(box.textContent).toBe("huge.wav | amp:0.5 pan:0 speed:1");
  vi.advanceTimersByTime(1500);
  vi.useRealTimers();
  expect(box.textContent).toBe(primed);
});
