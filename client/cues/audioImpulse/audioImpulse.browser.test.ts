/*
 * Checks processes that play files of a folder again and again: their pace, their limit of voices,
 * and the ways in which they end or change. A cue is either met by the playhead in an opened score
 * or handed straight to the handler. Folder lists come from a replaced fetch, and most checks hold
 * the timers so that hits fall at exact milliseconds. Processes, voices, transport and audio
 * context are shared by all the tests, so each one is followed by a full reset.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { stopAllSounds, stopSounds } from "../../engine/sounds.ts";
import type { CueAudioImpulse } from "../../parser/ast.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { audioImpulses, handleAudioImpulseCue } from "../../sound/impulses/impulses.ts";
import { panic } from "../../sound/panic.ts";
import "../../sound/soundCues.ts";
import type { AudioVoice } from "../../sound/voices/audioVoice.ts";
import { activeAudioCues } from "../../sound/voices/voices.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import "./audioImpulse.ts";

/**
 * Kept before fetch is replaced; the replacement passes sound files on to it and would otherwise
 * call itself without end.
 */
const serve = globalThis.fetch;

/** Folders of a demo's sounds, and the server's lists of them. Timers wait until a test lets time pass. */
beforeEach(async () => {
  project.currentProject = "demo-sounds";
  vi.spyOn(globalThis, "fetch").mockImplementation(async (address) => {
    if (address === "/api/audio-list/demo-sounds/drops")
      return Response.json({ files: ["huge.wav", "large.wav", "small.wav"] });
    return String(address).startsWith("/api/") ? Response.json({ files: [] }) : serve(`/${address}`);
  });
  // The project's name and the replaced fetch have to be in place before the project opens.
  await reachMoment("opening");
});
afterEach(() => {
  stopAllSounds(0.01);
  vi.useRealTimers();
  vi.restoreAllMocks();
  transport.isSeeking = false;
  sharedAudioCtx.isMuted = false;
});

/**
 * Only these two are faked. Promises, performance.now and the clock of the audio context run on,
 * so files can still load while hits are held back.
 */
const holdTime = () => vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
const playing = () => Array.from(activeAudioCues.values(), ({ filename }) => filename.split("/").at(-1));
const field = (cue: string) => `<rect x="100" y="10" width="200" height="60" data-velmora="${cue}"/>`;

function read(text: string): CueAudioImpulse {
  const cue = parseCueToAST(text);
  if (cue?.type !== "cueAudioImpulse") throw new Error(`Not read: ${text}`);
  return cue;
}

// Slow, so that no hit is over before the next, however busy the machine is.
test("hits follow each other at their rate while the playhead is inside, and show their waves", async () => {
  const svg = await openScore(
    field("audioImpulse(path:drops, mode:sequential, rate:60, poly:2, speed:[0.2,-0.1])"),
  );
  // Each wave is drawn with two polylines, hence the half. Hidden ones have no client rects and
  // drop out.
  const shown = () =>
    [...svg.querySelectorAll("polyline")].filter((line) => line.getClientRects().length > 0).length / 2;
  await vi.waitFor(async () => {
    await runFrame(performance.now());
    expect(shown()).toBe(3);
  });

  holdTime();
  // Moves the playhead over the left edge at 100. The first hit comes with it, and at a rate of 60
  // a minute the next is due 1000 ms later: nothing new at 999, the second at 1000.
  play(90, 120);
  expect(playing()).toEqual(["huge.wav"]);
  await vi.advanceTimersByTimeAsync(999);
  expect(playing()).toEqual(["huge.wav"]);
  await vi.advanceTimersByTimeAsync(1);
  expect(playing()).toEqual(["huge.wav", "large.wav"]);
  const voices = [...activeAudioCues.values()] as AudioVoice[];
  // The list of speeds is stepped through hit by hit, as the files are.
  expect(voices.map((voice) => voice._live.speed)).toEqual([0.2, -0.1]);
  for (let frame = 0; frame < 3; frame++) await runFrame(performance.now());
  // While hits sound only their own waves are in sight; once the region is left all three return.
  expect(shown()).toBe(2);
  // There is no room for a third.
  await vi.advanceTimersByTimeAsync(1000);
  expect(playing()).toEqual(["huge.wav", "large.wav"]);

  play(310);
  await vi.advanceTimersByTimeAsync(5000);
  expect([playing(), audioImpulses.size, shown()]).toEqual([[], 0, 3]);
});

test.each([
  ["a panic", panic],
  ["a stop", () => stopSounds("impulse-drops", 1)],
  ["the end of the project", () => reachMoment("opening")],
])("%s ends what sounds, what is to come, and what still waits for its folder", async (_name, end) => {
  await openScore("");
  const cue = read("audioImpulse(path:drops, rate:60)");
  // Not awaited, so that the end comes while the folder is still being listed. The process must
  // not begin once the list arrives.
  const waiting = handleAudioImpulseCue(cue);
  await end();
  await waiting;
  expect(audioImpulses.size).toBe(0);

  await handleAudioImpulseCue(cue);
  await vi.waitFor(() => expect(playing()).toHaveLength(1));
  holdTime();
  // Changes the running process to a hit every 100 ms, so a timer left over would show many times
  // in the five seconds that follow.
  await handleAudioImpulseCue(read("audioImpulse(path:drops, rate:600)"));
  await end();
  await vi.advanceTimersByTimeAsync(5000);
  expect([playing(), audioImpulses.size]).toEqual([[], 0]);
});

test("triggers of a running process change it; none plays from outside the folder of sounds", async () => {
  await openScore("");
  holdTime();
  const cue = (more: string) => read(`audioImpulse(uid:rain, mode:sequential, ${more})`);
  // Two triggers at once, both before the folder is known, still make one process and one first
  // hit.
  await Promise.all([1, 2].map(() => handleAudioImpulseCue(cue("path:drops, rate:60"))));
  await vi.waitFor(() => expect(playing()).toEqual(["huge.wav"]));
  await handleAudioImpulseCue(cue("path:drops, jitter:0.5"));
  // The later cue writes no rate, and the process goes to 30 instead of keeping its 60: a trigger
  // sets all values anew.
  expect(audioImpulses.get("rain")).toMatchObject({ rate: 30, jitter: 0.5 });

  await handleAudioImpulseCue(cue("path:'../../other/audio', rate:60"));
  // Nine seconds at a rate of 60 have time for nine hits, yet only the voice from before is there.
  await vi.advanceTimersByTimeAsync(9000);
  expect(playing()).toEqual(["huge.wav"]);
});

test("no hit sounds under a seeking finger, and none is kept for later while the page is muted", async () => {
  await openScore("");
  await handleAudioImpulseCue(read("audioImpulse(path:drops, rate:60, poly:0)"));
  await vi.waitFor(() => expect(playing()).toHaveLength(1));
  stopSounds("impulse-drops");
  holdTime();
  await handleAudioImpulseCue(read("audioImpulse(path:drops, rate:60, poly:0)"));
  const hitsIn = async (ms: number) => {
    // Compares the voices themselves, not their number, as one that ends would hide one that
    // begins.
    const before = new Set(activeAudioCues.values());
    await vi.advanceTimersByTimeAsync(ms);
    // Earlier ones may end meanwhile.
    return [...activeAudioCues.values()].filter((voice) => !before.has(voice)).length;
  };
  transport.isSeeking = true;
  expect(await hitsIn(3000)).toBe(0);
  transport.isSeeking = false;
  sharedAudioCtx.isMuted = true;
  expect(await hitsIn(3000)).toBe(0);
  sharedAudioCtx.isMuted = false;
  // Exactly one in the second after unmuting: the three hits that fell due in silence are not made
  // up for.
  expect(await hitsIn(1000)).toBe(1);
});

test.each([
  ["region", 0],
  ["process", 1],
])("a process of lifetime %s that a hand has started before its region", async (lifetime, left) => {
  const text = `audioImpulse(path:drops, lifetime:${lifetime})`;
  const svg = await openScore(field(text));
  await handleAudioImpulseCue(read(text), svg.querySelector("rect"));
  const runningAt = (x: number) => {
    play(x);
    return audioImpulses.size;
  };
  // The region spans 100 to 300. At 50 the playhead has yet to reach it, and the process started
  // by hand runs on; only leaving at 305 ends the one with lifetime region. The positions must be
  // visited in this order.
  expect([50, 200, 299, 305].map(runningAt)).toEqual([1, 1, 1, left]);
});

test("a process with a lifetime in seconds ends by itself, and no later one of its name", async () => {
  await openScore("");
  const begin = () => handleAudioImpulseCue(read("audioImpulse(path:drops, uid:rain, lifetime:5)"));
  await begin();
  stopSounds("rain");
  holdTime();
  await begin();
  await vi.advanceTimersByTimeAsync(3000);
  // In held time the second process starts at 0 and would end at 5000, but is stopped at 3000,
  // where the third starts and gets its end at 8000. The check at 6000 shows that the second one's
  // timer does not end the third; at 8500 that has ended by itself.
  stopSounds("rain");
  await begin();
  await vi.advanceTimersByTimeAsync(3000);
  expect(audioImpulses.has("rain")).toBe(true);
  await vi.advanceTimersByTimeAsync(2500);
  expect(audioImpulses.has("rain")).toBe(false);
});
