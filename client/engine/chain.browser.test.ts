import { beforeEach, expect, test, vi } from "vitest";
import { handleSocketMessage } from "../core/room.ts";
import { cueState } from "../state/cueState.ts";
import { emitCueComplete, waitForCueComplete } from "./cueCompletion.ts";
import { whatFollows } from "./cueNext.ts";
import { defineCue } from "./defineCue.ts";
import { parseCueParams } from "./legacyCueText.ts";
import { registerSounds } from "./sounds.ts";
import "./relayedCues.ts";

const log: unknown[] = [];
defineCue("cueText", {
  fire: (cue, { element }) => log.push(`${cue.args[0]?.value} on ${element?.id}`),
});
const playing = new Set<string>();
registerSounds({ keys: () => playing, stop: (key) => playing.delete(key) });
defineCue("cueVideo", {
  stop() {
    throw new Error("a film that does not stop");
  },
});
defineCue("cueMetronome", { stop: (uid) => void log.push(uid) });

beforeEach(() => {
  log.length = 0;
  cueState.triggeredCues.clear();
  document.body.innerHTML = `<i id="first"></i><i id="second" data-velmora="text(pick:two)"></i>`;
});

test("a finished cue runs what it names: a text, an element's cue, or nothing", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  for (const next of ["text(value:one)", "second", null, "third"])
    whatFollows(next, document.getElementById("first"))();
  expect(log).toEqual(["one on first", "two on second"]);
  expect(warn).toHaveBeenCalledTimes(1);
  vi.restoreAllMocks();
});

test("of two elements with one name, a finished cue runs the one in its own drawing", () => {
  const drawing = (word: string) =>
    `<svg><g id="first"/><g id="second" data-velmora="text(pick:${word})"/></svg>`;
  document.body.innerHTML = drawing("score") + drawing("page");
  whatFollows("second", document.querySelectorAll("#first")[1]!)();
  expect(log).toEqual(["page on second"]);
});

test("what waits for a cue hears of its end, or goes on after a while", async () => {
  vi.useFakeTimers();
  const ends: string[] = [];
  void waitForCueComplete("film").then(() => ends.push("film"));
  void waitForCueComplete("never", 5000).then(() => ends.push("never"));
  emitCueComplete("other");
  await vi.advanceTimersByTimeAsync(10);
  expect(ends).toEqual([]);
  emitCueComplete("my film 1", "cueVideo");
  await vi.advanceTimersByTimeAsync(5000);
  expect(ends).toEqual(["film", "never"]);
  vi.useRealTimers();
});

test.each([
  ["bass", ["basso"], "bass"],
  ["stop(uid:bass)", ["basso"], "bass"],
  ["stop()", [], null],
  [undefined, [], null],
])("another client's stop cue %s", (id, left, uid) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  for (const key of ["bass", "bass__3", "basso"]) playing.add(key);
  handleSocketMessage(JSON.stringify({ type: "cueStop", id }));
  expect([[...playing], log]).toEqual([left, [uid]]);
  vi.restoreAllMocks();
});

test("another client's cue fires here once", () => {
  for (let time = 0; time < 2; time++) {
    handleSocketMessage(JSON.stringify({ type: "cueTriggered", cueId: "text(value:far)" }));
  }
  expect(log).toEqual(["far on undefined"]);
});

test("scripts read cues in the old forms", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(parseCueParams(" video(src:a.mp4) ")).toMatchObject({ type: "cueVideo", params: { src: "a.mp4" } });
  expect(parseCueParams('page(target:"page3"){dur:5, next:"page4", loop:true, x:}')).toEqual({
    type: "cuePage",
    args: { target: "page3" },
    params: { dur: 5, next: "page4", loop: true, x: null },
  });
  expect([parseCueParams("nonsense"), warn.mock.calls]).toEqual([
    null,
    [["[parseCueParams] No parser matched:", "nonsense"]],
  ]);
  vi.restoreAllMocks();
});
