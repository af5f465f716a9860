/*
 * Plays synth cues in a browser page by playhead, by hand and by direct firing, and mostly checks
 * through `activeSynthVoices` which voices are left. That map is shared by all the tests, so a
 * panic comes before each of them. Tests that fake the timers put the real ones back before they
 * end.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import { stopSounds } from "../../engine/sounds.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { panic } from "../../sound/panic.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import "../../sound/soundCues.ts";
import "./synth.ts";
import { activeSynthVoices } from "./synthVoices.ts";

/** A muted page plays at once, whatever the browser thinks of it. */
sharedAudioCtx.isMuted = true;
/**
 * Gathers messages for the whole run and is not emptied between tests. The one test that reads it
 * picks out `osc_synth`, which no other cue here turns on.
 */
const told = openLineForTests();
beforeEach(() => panic());

const voices = () => [...activeSynthVoices.keys()];

/**
 * The shape reaches from x 100 to 150 unless a width is given, and the playhead positions below
 * count on that. The attribute stands in single quotes, so the cue text must hold none.
 */
async function draw(text: string, width = 50): Promise<Element> {
  const svg = await openScore(`<rect x="100" width="${width}" height="80" data-velmora='synth(${text})'/>`);
  return svg.querySelector("rect")!;
}

/**
 * `byHand` makes the cue's `isBy("hand")` true; the same `fireCue` without it counts as not
 * clicked.
 */
const click = (element: Element, text: string) =>
  byHand(() => fireCue(`synth(${text})`, { element, force: true }));

test.each([
  ["freq:440", 0],
  ["freq:Pseq(~A4,~C5,inf), dur:0.25", 0],
  ["dur:5", 0],
  ["dur:5, lifetime:process", 1],
])(
  "when the playhead plays on, synth(%s) leaves %d voices behind its shape, and none after a jump",
  async (text, left) => {
    await draw(text);
    play(90, 110);
    expect(voices()).toHaveLength(1);
    // Crosses the right edge at 150. A length of 5 seconds does not carry a voice past it; only
    // `lifetime:process` does.
    play(140, 160);
    expect(voices()).toHaveLength(left);
    jump(90);
    play(110);
    // One voice in each row, so the one left over by `lifetime:process` is not doubled on the
    // second entry.
    expect(voices()).toHaveLength(1);
    jump(500);
    expect(voices()).toHaveLength(0);
  },
);

test("a synth without a name has the same one on every screen, and another one than its equal beside it", async () => {
  const names = async () => {
    const shape = `<rect x="100" width="50" height="80" data-velmora="synth(freq:440)"/>`;
    await openScore(shape + shape);
    play(90, 110);
    return voices();
  };
  const known = await names();
  // Clears the first page's voices, so that the second list can only hold names made anew.
  panic();
  expect(known).toHaveLength(2);
  expect(await names()).toEqual(known);
});

test("a click ends what sounds, or changes it with toggle:0; the playhead starts it anew", async () => {
  const element = await draw("uid:a");
  // The rows build on each other: the first click starts the voice, the second ends it, and the
  // third starts one although it says `toggle:0`, as nothing sounds by then.
  for (const [text, expected] of [
    ["uid:a", 1],
    ["uid:a", 0],
    ["uid:a, amp:0.1, toggle:0", 1],
  ] as const) {
    click(element, text);
    expect(activeSynthVoices.size).toBe(expected);
  }
  const voice = activeSynthVoices.get("a");
  click(element, "uid:a, amp:0.2, toggle:0");
  // The same object has to stay, with its level moved from 0.1 to 0.2. The firing after it, not by
  // hand, must put another object under the same uid.
  expect([activeSynthVoices.get("a"), voice?.sound.amp]).toEqual([voice, 0.2]);
  fireCue("synth(uid:a)", { element, force: true });
  expect(activeSynthVoices.get("a")).not.toBe(voice);
  expect(voices()).toEqual(["a"]);
});

test("a gliding tone is called by the pitch that it comes to", async () => {
  const element = await draw("uid:a, freq:220, glide:0.2");
  fireCue("synth(uid:a, freq:220, glide:0.2)", { element, force: true });
  await runFrame(performance.now());
  click(element, "uid:a, freq:880, glide:0.2, toggle:0");
  // The new pitch is reported while the 0.2 seconds of glide may still be running; the text on the
  // page follows later, so it is polled for.
  expect(activeSynthVoices.get("a")!.sound.pitchOf(null)).toBe(880);
  await expect.poll(() => element.parentElement?.textContent).toMatch("880Hz");
});

test("of several voices the oldest makes room, and a uid that only looks like one of theirs is left alone", async () => {
  const element = await draw("uid:a");
  for (let time = 0; time < 4; time++) fireCue("synth(uid:a, poly:3)", { element, force: true });
  fireCue("synth(uid:a__low)", { force: true });
  // Three of the four firings are left under `poly:3`, and `a__low` is the fourth voice.
  expect(voices()).toHaveLength(4);
  stopSounds("a");
  expect(voices()).toEqual(["a__low"]);
});

test("a voice ends by itself, and none is left after a panic", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  fireCue("synth(uid:short, dur:2)", { force: true });
  // With an endless pattern `dur:2` is the length of a step, not of the voice, so `stopAfter:3`
  // ends it: still there at 2100 ms, gone at 3100.
  fireCue("synth(uid:long, dur:2, stopAfter:3, freq:Pseq(~A4,~C5,inf))", { force: true });
  vi.advanceTimersByTime(2100);
  expect(voices()).toEqual(["long"]);
  vi.advanceTimersByTime(1000);
  expect(voices()).toEqual([]);
  vi.useRealTimers();
  fireCue("synth(uid:drone)", { force: true });
  panic();
  expect(voices()).toEqual([]);
});

test("outside software hears the pitch that a step reaches, as the performers see it", async () => {
  const element = await draw("uid:a, osc:1, dur:0.5, freq:Pseq(220, r, [330, 440], 550, inf)", 800);
  await runFrame(performance.now());
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  play(90, 110);
  await runFrame(performance.now());
  // Steps of 0.5 seconds begin at 0, 0.5, 1 and 1.5, so 1700 ms take in four of them and not the
  // fifth at 2.
  vi.advanceTimersByTime(1700);
  stopSounds("a", 0.2);
  vi.useRealTimers();
  const steps = told.flatMap((message) => (message.type === "osc_synth" ? [message] : []));
  // A rest is sent as 0, which `??` keeps. A chord has no single `freq`, and a step has no `rel`,
  // hence undefined.
  expect(steps.map(({ state, freq, rel }) => [state, freq ?? rel])).toEqual([
    ["start", 220],
    ["step", 220],
    ["step", 0],
    ["step", undefined],
    ["step", 550],
    ["stop", 0.2],
  ]);
  expect(element.parentElement?.querySelector(".velmora-scope tspan")?.textContent).toBe("550");
});

test("a tone without a shape, as from the console, has a picture as long as it sounds", async () => {
  await draw("freq:440");
  const pictures = () => document.querySelectorAll("[data-live-audio]").length;
  fireCue("synth(uid:typed, freq:330)", { force: true });
  await vi.waitFor(() => expect(pictures()).toBe(1));
  stopSounds("typed", 0);
  await vi.waitFor(() => expect(pictures()).toBe(0));
});
