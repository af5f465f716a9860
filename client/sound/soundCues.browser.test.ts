/*
 * Drives the gestures and region rules of the sound cues in a browser page, while the sounding
 * itself is faked. A test puts a key into `playing` to make a cue count as sounding; presses,
 * moves of the playhead and edits then leave words in `log`, and a stop takes its key out again.
 * Both are shared by the tests and emptied before each one.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { isBy } from "../core/happening.ts";
import { behaviourOf, defineCue } from "../engine/defineCue.ts";
import { unregisterSingleCue, updateCueElement } from "../engine/registerCue.ts";
import { jump, openScore, play } from "../engine/scoreForTests.ts";
import { registerSounds } from "../engine/sounds.ts";
import { cueEditor } from "../state/cueEditor.ts";
import { bindAudioCueGestures } from "./audioCueGestures.ts";
import "../cues/midi/midiCue.ts";
import "./soundCues.ts";

/** A stand-in for the engines of sound: it keeps keys, and writes down what it is asked. */
const playing = new Set<string>();
const log: string[] = [];
registerSounds({
  keys: () => playing,
  stop(key, fade) {
    playing.delete(key);
    log.push(`stop ${key} ${fade}`);
  },
  togglePause: (key) => log.push(`pause ${key}`),
});
for (const type of [
  "cueAudio",
  "cueAudioPool",
  "cueAudioImpulse",
  "cueSynth",
  "cueVideo",
  "cueMidi",
] as const) {
  // What the imports have defined is read back and only `fire` is replaced, so the imports have to
  // come first.
  const { prime, found, stop } = behaviourOf(type) ?? {};
  defineCue(type, {
    prime,
    found,
    stop,
    fire: () => log.push(isBy("hand") ? "click" : "playhead"),
  });
}

beforeEach(() => {
  playing.clear();
  log.length = 0;
  // The clock is faked along with the timers, since answerTaps measures a double click by
  // performance.now and waits for one by setTimeout: the two must move together.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  return () => vi.useRealTimers();
});

async function draw(text: string): Promise<SVGElement> {
  // The shape spans 100 to 150, so a playhead going from 90 to 110 enters it and one from 140 to
  // 160 leaves it.
  const svg = await openScore(`<rect x="100" width="50" height="20" data-velmora='${text}'/>`);
  return svg.querySelector("rect")!;
}

function point(type: string, on: Element, clientX = 0, more: PointerEventInit = {}): void {
  on.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, pointerId: 1, ...more }));
}

function click(on: Element, more: PointerEventInit = {}): void {
  point("pointerdown", on, 0, more);
  // A slip of 3 px between down and up still makes a click; the 7 px of a drag do not.
  point("pointerup", on, 3, more);
}

/** What a performer's hand does, with pauses in ms in between, and what the sounds were asked. */
function hand(
  element: Element,
  ...actions: (number | "click" | "shift" | "press" | "release" | "drag")[]
): string[] {
  // Emptied at the start and not at the end: what happens after the last action is added behind
  // the words returned here.
  log.length = 0;
  for (const action of actions) {
    if (typeof action === "number") vi.advanceTimersByTime(action);
    else if (action === "click") click(element);
    else if (action === "shift") click(element, { shiftKey: true });
    else if (action === "press") point("pointerdown", element);
    else if (action === "release") point("pointerup", element);
    else point("pointermove", document.body, 7);
  }
  return [...log];
}

test("one voice: a click plays it, or pauses it and lets it go on; two stop it", async () => {
  const element = await draw('audio(src:"bell.wav", fade:2)');
  expect(hand(element, "click", 299)).toEqual([]);
  expect(hand(element, 1)).toEqual(["click"]);
  // The second click cancels the timer of the first and starts its own, so two quick clicks on a
  // silent cue play it once, 300 ms after the second.
  expect(hand(element, "click", 100, "click", 299)).toEqual([]);
  expect(hand(element, 1)).toEqual(["click"]);
  playing.add("bell.wav");
  expect(hand(element, "click", 300)).toEqual(["pause bell.wav"]);
  expect(hand(element, 300, "click", 100, "click", 400)).toEqual(["stop bell.wav 2"]);
});

test("many voices: each click adds one at once, shift takes away the oldest", async () => {
  const element = await draw('audioPool(path:"drops")');
  // The faked `fire` adds no key, so the cue is still silent at the second click, which adds a
  // voice instead of stopping.
  expect(hand(element, "click", 100, "click")).toEqual(["click", "click"]);
  // The last key begins like the uid `drops-all` but lacks the `__` before a voice, so it belongs
  // to another sound and has to survive.
  for (const voice of ["drops-all__1", "drops-all__2", "drops-allover"]) playing.add(voice);
  expect(hand(element, 400, "shift")).toEqual(["stop drops-all__1 0.3"]);
  playing.add("drops-all__3");
  // The shift click counts as the first of a double click: one that follows 100 ms later stops all
  // voices left.
  expect(hand(element, 100, "click")).toEqual(["stop drops-all__2 0.3", "stop drops-all__3 0.3"]);
  expect([...playing]).toEqual(["drops-allover"]);
});

test("a long press stops what sounds and is no click; held on a silent cue it is one", async () => {
  const element = await draw('audioImpulse(path:"rain")');
  expect(hand(element, "press", 600, "release", 300)).toEqual(["click"]);
  playing.add("impulse-rain");
  // The press goes on into the next call: 499 ms do nothing, the 500th stops the sound, and the
  // release after it plays nothing.
  expect(hand(element, 400, "press", 499)).toEqual([]);
  expect(hand(element, 1, "release", 400)).toEqual(["stop impulse-rain 0.3"]);
});

test("drags, the cue editor and cues with click:0 play nothing; films always open", async () => {
  const film = await draw("video(src:a.mp4)");
  expect(hand(film, "click", 50, "click")).toEqual(["click", "click"]);
  expect(hand(film, "press", "drag", "release", 400)).toEqual([]);
  // This state outlives the element, so it is put back below before the next clicks.
  cueEditor.dslInspectorActive = true;
  expect(hand(film, "click", 400)).toEqual([]);
  cueEditor.dslInspectorActive = false;
  updateCueElement(film, "synth(freq:440, click:0)");
  expect(hand(film, "click", 400)).toEqual([]);
  // Each cue refuses for itself: the `click:0` of the image leaves the synth before it as the one
  // that a click plays.
  updateCueElement(film, "synth(freq:440) image(src:a.png, click:0)");
  expect(hand(film, "click", 400)).toEqual(["click"]);
});

test("a note for a MIDI instrument is played by clicks if it says so, and by the playhead", async () => {
  const element = await draw("midi(note:60, trig:click)");
  expect(hand(element, "click", "press", "drag", "release", "click")).toEqual(["click", "click"]);
  play(90, 110);
  // The two clicks from above still stand in the log.
  expect(log.slice(2)).toEqual(["playhead"]);
  updateCueElement(element, "midi(note:60)");
  expect(hand(element, "click")).toEqual([]);
});

test("a waveform that covers its cue takes clicks for it", async () => {
  const element = await draw("synth(freq:440)");
  const waveform = element.parentElement!.appendChild(element.cloneNode() as Element);
  // The copy is a sibling without listeners of its own, and its events do not bubble through the
  // cue's element, so this binding has to bring them there.
  bindAudioCueGestures(element, waveform);
  expect(hand(waveform, "click", 300)).toEqual(["click"]);
});

// The last column is the fade as the log prints it: the written one, else that of the region's
// end, which is undefined for a synth. Keys may carry an ending such as `__7`, and a stop by the
// uid must reach them too.
test.each([
  ['audio(src:"a.wav")', "a.wav", "0.3"],
  ['audio(src:"a.wav", uid:bell, fadeOut:1.5)', "bell__spread_1", "1.5"],
  ['audioPool(path:"drops", glob:"*.wav")', "drops-*.wav__7", "0.3"],
  ['audioPool(path:"drops", fadeout:2)', "drops-all__7", "2"],
  ['audioImpulse(path:"rain")', "impulse-rain", "0.15"],
  ["synth(freq:440, uid:bass)", "bass__2", "undefined"],
])("%s sounds while the playhead is inside", async (text, key, fade) => {
  const element = await draw(text);
  play(90, 110);
  expect(log).toEqual(["playhead"]);
  playing.add(key);
  play(140, 160);
  expect(log.slice(1)).toEqual([`stop ${key} ${fade}`]);

  playing.add(key);
  // The playhead has left the shape before, so the jump itself has to end this sound.
  jump(500);
  expect(playing.size).toBe(0);
  playing.add(key);
  updateCueElement(element, `${text} osc(addr:bell)`);
  // endSoundWithCue waits for a microtask to see whether the same cue was written again. Here the
  // audio cue's own text is unchanged beside the new `osc`, so it plays on; after the
  // unregistering below nothing brings it back, and it ends.
  await Promise.resolve();
  expect([...playing]).toEqual([key]);
  unregisterSingleCue(element);
  await Promise.resolve();
  expect(playing.size).toBe(0);
});
