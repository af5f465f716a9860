/*
 * Checks in a browser that a page which meets a sound after its beginning hears it from where it
 * would be by then. A score of overlapping sounds is opened before a test, which then moves the
 * playhead or hands in a message as if another page had sent it. The outcome is read from the
 * active voices, the cues still waiting for their delay, and the messages this page sends. Where
 * time has to pass, `performance.now` is mocked, since visits to a sound are dated by that clock.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { writeMessage } from "../../common/messages.ts";
import { openLineForTests } from "../core/openLineForTests.ts";
import { handleSocketMessage } from "../core/room.ts";
import { joinOpenRegions } from "../engine/checkCueTriggers.ts";
import { unregisterSingleCue, updateCueElement } from "../engine/registerCue.ts";
import { jump, openScore, play } from "../engine/scoreForTests.ts";
import { stopAllSounds, stopSounds } from "../engine/sounds.ts";
import { delayedCues } from "../engine/waitingCues.ts";
import { project } from "../state/project.ts";
import { ownTransport as transport } from "../state/transport.ts";
import { relocate } from "../transport/jumps/relocate.ts";
import "../cues/audio/audio.ts";
import "../cues/synth/synth.ts";
import { encodeWAV } from "../library/recorder/encodeWAV.ts";
import { audioBufferCache, forgetAudioFile } from "./buffers/audioFiles.ts";
import { Tape } from "./buffers/tape.ts";
import { sharedAudioCtx } from "./graph/audioContext.ts";
import { setVelmoraMute } from "./mute.ts";
import "./soundCues.ts";
import "./wakeFor.ts";
import { activeSynthVoices } from "../cues/synth/synthVoices.ts";
import type { AudioVoice } from "./voices/audioVoice.ts";
import { activeAudioCues } from "./voices/voices.ts";

const told = openLineForTests();

// Two lengths are needed: 3.5 s into the score's shapes, the short file has run out while the long
// one still plays.
for (const [name, seconds] of [
  ["long.wav", 10],
  ["short.wav", 1],
] as const)
  audioBufferCache.set(name, new AudioBuffer({ length: seconds * 48_000, sampleRate: 48_000 }));

/**
 * Whole seconds, so that the moments between a jump and the look at it do not matter. A cue
 * without a uid is found under its file's name, `long`. A voice without a place would throw here.
 */
const places = () =>
  Object.fromEntries(
    Array.from(activeAudioCues, ([uid, voice]) => [uid, Math.floor((voice as AudioVoice).place!.seconds)]),
  );

/** All begin at 100, and a second is 100 world units long. */
beforeEach(async () => {
  stopAllSounds(0);
  Object.assign(transport, { duration: 10_000, isPlaying: true, speedMultiplier: 1 });
  await openScore(
    [
      "audio(src:long)",
      "audio(src:long, uid:fast, speed:2, in:1)",
      "audio(src:long, uid:waits, tdelay:2)",
      "audio(src:short, uid:over)",
      "audio(src:short, uid:again, loop:0)",
      "synth(freq:440, uid:drone)",
      "synth(freq:440, uid:note, dur:2)",
      "synth(freq:440, uid:process, lifetime:process)",
    ]
      .map((cue) => `<rect x="100" width="500" height="20" data-velmora='${cue}'/>`)
      .join(""),
  );
  return () => {
    vi.restoreAllMocks();
    transport.isPlaying = false;
    stopAllSounds(0);
  };
});

test("whoever lands in the middle of a long sound hears it from there", () => {
  expect(places()).toEqual({});
  // 3.5 s after the edge at 100, `fast` is at 1 + 3.5 × 2 = 8, `waits` at 3.5 − 2 = 1.5, and
  // `again` has looped round to 0.5. `over` has run out after 1 s, as has `note` after 2, so
  // neither is there.
  jump(450);
  expect(places()).toEqual({ long: 3, fast: 8, waits: 1, again: 0 });
  expect([...activeSynthVoices.keys()]).toEqual(["drone", "process"]);
  jump(250);
  expect(places()).toMatchObject({ long: 1, fast: 4 });
  jump(700);
  expect(places()).toEqual({});
});

test("a sound is joined once the score plays on, and what a hand has ended stays silent", () => {
  let now = performance.now();
  vi.spyOn(performance, "now").mockImplementation(() => now);
  transport.isPlaying = false;
  jump(250);
  expect(places()).toEqual({});
  transport.isPlaying = true;
  play(251);
  expect(places()).toMatchObject({ long: 1 });
  stopAllSounds(0);
  play(252);
  expect(places()).toEqual({});
  // A second later, the page may sound.
  now += 1000;
  // Opens the regions for joining once more. The visit has kept its beginning, so the sound is now
  // 1.5 + 1 = 2.5 s in.
  joinOpenRegions();
  play(350);
  expect(places()).toMatchObject({ long: 2 });
});

test.each([
  ["drone", 300],
  ["process", 700],
])("who comes after the host has silenced everybody does not sound alone: %s", async (uid, x) => {
  Object.assign(project, { currentProject: "piece", _projectLoaded: true });
  jump(250);
  play(251);
  // Marks the visits as over, also that of `process`, which is kept after the playhead has left
  // the shape at 600.
  handleSocketMessage(writeMessage("kill_audio", {}));
  // Others may still have been inside as they came.
  play(x);
  // A sound that was ended is told even from outside its shape, so that a page which is still
  // inside learns of it.
  handleSocketMessage(writeMessage("standing_request", { project: "piece" }));
  const drone = { kind: "sound", uid, isOver: true };
  await vi.waitFor(() =>
    expect(told).toContainEqual(
      expect.objectContaining({ cues: expect.arrayContaining([expect.objectContaining(drone)]) }),
    ),
  );
});

test("who comes late does not wait for a sound that was called off", () => {
  project.currentProject = "piece";
  relocate({ x: 150, cause: "room clock" });
  play(151);
  expect(delayedCues()).toMatchObject([{ isOver: false }]);
  // `isOver` differs from what this page knows, so the entry is taken over whatever its `since`
  // says, and the pending delay is called off.
  const cues = [
    { kind: "sound", element: "audio(src:long, uid:waits, tdelay:2)", uid: "waits", since: 0, isOver: true },
  ];
  handleSocketMessage(writeMessage("standing_cues", { project: "piece", cues }));
  expect(delayedCues()).toMatchObject([{ isOver: true }]);
});

test("who comes late waits with the others for what begins behind its shape", async () => {
  Object.assign(project, { currentProject: "piece", _projectLoaded: true });
  const later = "synth(freq:440, uid:later, lifetime:process, tdelay:60)";
  await openScore(`<rect id="later" x="100" width="50" height="20" data-velmora='${later}'/>`);
  // The playhead enters by 110 and is past the shape's end at 150 by 200. The delay of 60 s runs
  // on, as this sound outlasts its shape.
  play(90, 110, 200);
  handleSocketMessage(writeMessage("standing_request", { project: "piece" }));
  const sounds = () =>
    told.flatMap((message) =>
      message.type === "standing_cues" ? message.cues.filter(({ kind }) => kind === "sound") : [],
    );
  await vi.waitFor(() => expect(sounds()).toMatchObject([{ uid: "later", isOver: false }]));
  const cues = sounds();
  const awaited = () => delayedCues().filter(({ isOver }) => !isOver);
  // A jump clears the visits, and at 200 no shape leads to the sound: without word from the
  // others, nothing is awaited.
  jump(200);
  expect(awaited()).toEqual([]);
  // Both rounds must end with one wait, so that a repeated relocation and answer neither lose it
  // nor double it.
  for (const _ of [1, 2]) {
    relocate({ x: 200, cause: "room clock" });
    handleSocketMessage(writeMessage("standing_cues", { project: "piece", cues }));
    expect(awaited()).toHaveLength(1);
  }
});

test("after a call, sounds go on by themselves where the others are, but none that a hand has ended", async () => {
  await sharedAudioCtx.resume();
  let now = performance.now();
  vi.spyOn(performance, "now").mockImplementation(() => now);
  jump(250);
  expect(places()).toMatchObject({ long: 1, fast: 4 });
  stopSounds("fast");
  // A promise that never settles stands for a device that withholds the sound as long as the call
  // lasts.
  const refused = vi.spyOn(sharedAudioCtx, "resume").mockReturnValue(new Promise(() => {}));
  await AudioContext.prototype.suspend.call(sharedAudioCtx);
  await vi.waitFor(() => expect(refused).toHaveBeenCalled());
  now += 3000;
  refused.mockRestore();
  // Makes the page try again, now that resuming works. `long` was 1.5 s in and 3 s have passed,
  // which gives 4.5.
  sharedAudioCtx.dispatchEvent(new Event("statechange"));
  await vi.waitFor(() => {
    play(251);
    expect(places()).toMatchObject({ long: 4 });
  });
  // The stop has marked its visit as over, and that mark outlives the loss and return of sound.
  expect(places()).not.toHaveProperty("fast");
});

test("a sound goes on with what is written anew for it, unless a hand has ended it, and gives way to another as on a page that opens", async () => {
  const element = document.querySelector("#score rect")!;
  const write = async (cue: string) => {
    updateCueElement(element, cue);
    // What is no longer written has ended.
    await Promise.resolve();
    play(260);
  };
  jump(250);
  await write("audio(src:long, amp:0.5)");
  expect(places()).toMatchObject({ long: 1 });
  expect((activeAudioCues.get("long") as AudioVoice)._live.amp).toBe(0.5);
  stopSounds("long");
  // The uid is the same, so the new cue inherits the visit that was ended.
  await write("audio(src:long, amp:0.6)");
  expect(places()).not.toHaveProperty("long");
  await write("audio(src:long, uid:new)");
  expect(places()).toMatchObject({ new: 1 });
  await write("synth(freq:440, uid:drone2)");
  expect(places()).not.toHaveProperty("new");
  expect([...activeSynthVoices.keys()]).toContain("drone2");
  await write("osc(addr:x)");
  expect([...activeSynthVoices.keys()]).not.toContain("drone2");
});

test("a sound goes on as a copy of its shape is taken away", async () => {
  const tone = (x: number) =>
    `<rect x="${x}" width="500" height="20" data-velmora="synth(freq:440, uid:hum)"/>`;
  await openScore(tone(100) + tone(3000));
  play(50, 150);
  const voice = activeSynthVoices.get("hum");
  const [own, copy] = document.querySelectorAll("#score rect");
  unregisterSingleCue(copy!);
  await Promise.resolve();
  // Compares the object itself: a voice that was ended and begun again would fail here.
  expect(activeSynthVoices.get("hum")).toBe(voice);
  unregisterSingleCue(own!);
  await Promise.resolve();
  expect(activeSynthVoices.has("hum")).toBe(false);
});

test("a tape that is written again is heard anew, from where the playhead is", async () => {
  const silence = encodeWAV([new Float32Array(130 * 44_100)], 44_100, 16);
  // Makes a new `Response` for each call, since a body can be read once.
  const fetching = vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response(silence));
  await openScore(`<rect x="100" width="500" height="20" data-velmora="audio(src:tape)"/>`);
  jump(250);
  const voice = () => activeAudioCues.get("tape") as AudioVoice | undefined;
  await expect.poll(() => voice()?._live?.buf).toBeInstanceOf(Tape);
  const before = voice();
  fetching.mockClear();
  forgetAudioFile("tape.wav");
  await expect.poll(() => voice()?._live?.buf).toBeInstanceOf(Tape);
  expect(voice()).not.toBe(before);
  expect(fetching).toHaveBeenCalled();
  // The jump led 1.5 s in, while a tape begun from its start would still be near 0.
  expect(voice()!.place!.seconds).toBeGreaterThan(1.4);
});

test("after a mute, long sounds are where the others hear them, also those that have begun meanwhile", async () => {
  let now = performance.now();
  vi.spyOn(performance, "now").mockImplementation(() => now);
  await openScore(
    [50, 200]
      .map((x) => `<rect x="${x}" width="900" height="20" data-velmora='audio(src:long, uid:at${x})'/>`)
      .join(""),
  );
  play(40, 60);
  setVelmoraMute(true);
  await vi.waitFor(() => expect(sharedAudioCtx.state).toBe("suspended"));
  now += 1000;
  play(210);
  now += 3000;
  setVelmoraMute(false);
  await vi.waitFor(() => expect(sharedAudioCtx.state).toBe("running"));
  // The context runs before its listeners hear of it.
  await vi.waitFor(() => {
    play(510);
    // By the clock `at50` has run for 1 + 3 = 4 s and `at200` for 3. The playhead agrees: 510 lies
    // 4.6 and 3.1 s behind their edges.
    expect(places()).toEqual({ at50: 4, at200: 3 });
  });
});
