import { beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { storage } from "../../core/storage.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { updateCueElement } from "../../engine/registerCue.ts";
import { assignCues } from "../../engine/scanCues.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { project } from "../../state/project.ts";
import { relocate } from "../../transport/jumps/relocate.ts";
import { pageTurner } from "../../transport/pages/pages.ts";
import { makeTimeline } from "../../transport/pages/timeline.ts";
import { setPlaying } from "../../transport/playState.ts";
import { roomNow } from "../../transport/room/roomNow.ts";
import "./countdown.ts";
import "./stopwatchCue.ts";
import { setupStopwatchFullscreenToggle } from "./stopwatchPanel.ts";

const told = openLineForTests();
const receive = (type: string, fields: object) => handleSocketMessage(JSON.stringify({ type, ...fields }));

/** What the displays say, `later` ms from now. */
async function texts(later = 0): Promise<Record<string, string | null | undefined>> {
  await runFrame(performance.now() + later);
  const read = (id: string) => document.getElementById(id)?.textContent;
  return {
    played: read("transport-time"),
    stopwatch: read("stopwatch-display"),
    solo: read("cue-stopwatch-solo"),
  };
}

beforeEach(() => {
  for (const level of ["log", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  document.body.innerHTML = `<span id="play-icon"></span><button id="transport-time"></button>
    <button id="stopwatch-display" data-needs="stopwatch"></button><span id="countdown-display"></span>`;
});

test("the time of the performance goes on through a rest of the score, and stands when somebody stops it", async () => {
  receive("sync", { state: { perfClock: { elapsed: 61_000, running: true } } });
  setPlaying(true, "performer");
  setPlaying(false, "pause cue");
  expect((await texts(3000)).played).toBe("1:04");
  setPlaying(true, "room");
  setPlaying(false, "performer");
  expect((await texts(3000)).played).toBe("1:01");
  // Until then, the room speaks of how the piece was left.
  project._projectLoaded = false;
  receive("sync", { state: { isNew: true, perfClock: { elapsed: 0, running: false } } });
  expect((await texts()).played).toBe("0:00");
});

test("the stopwatch that somebody has taken in hand is in the bar, and on the whole screen at a press", async () => {
  setupStopwatchFullscreenToggle();
  receive("sw_panel_sync", { running: true, elapsed: 125_000, serverTime: 0 });
  expect((await texts(1000)).stopwatch).toBe("2:06");
  expect(document.getElementById("stopwatch-display")?.dataset.needs).toBeUndefined();
  document.getElementById("stopwatch-display")!.click();
  document.getElementById("stopwatch-run")!.click();
  expect((await texts(5000)).stopwatch).toBe("2:05");
  document
    .getElementById("stopwatch-run")!
    .dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  expect(document.getElementById("stopwatch-panel")).toBeNull();
});

test("a stopwatch of the score counts up until the music goes elsewhere", async () => {
  fireCue("stopwatch(uid:solo)");
  expect((await texts(2500)).solo).toBe("0:02");
  relocate({ x: 500, cause: "mark" });
  expect((await texts()).solo).toBeUndefined();
});

test.each([
  [500, "0:00", 1],
  [14_500, "0:14", 0],
])("who comes to a page after %i ms sees its times as the others do", async (ago, solo, countdowns) => {
  const page = document.createElement("div");
  page.id = "singlePage-content";
  page.innerHTML = `<svg><rect data-velmora="stopwatch(uid:solo, trig:auto) stopwatch(dur:9, trig:auto)"/></svg>`;
  document.body.append(page);
  const run = { turned: 0, timeline: makeTimeline(roomNow() - ago) };
  vi.spyOn(pageTurner, "current").mockReturnValue(run as ReturnType<typeof pageTurner.current>);
  await assignCues(page);
  expect((await texts()).solo).toBe(solo);
  expect(told.filter(({ type }) => type === "countdown_control")).toHaveLength(countdowns);
  relocate({ x: 500, cause: "mark" });
});

test("a stopwatch of the score goes with its cue", async () => {
  await openScore('<rect id="host" data-velmora="stopwatch(uid:solo)" x="100" width="9" height="9"/>');
  play(200);
  expect((await texts(2500)).solo).toBe("0:02");
  updateCueElement(document.getElementById("host"), "osc(addr:bell)");
  expect((await texts()).solo).toBeUndefined();
});

test("the room's countdown lies over the score until the performer goes on, and stays in the bar", async () => {
  const sync = (remaining?: number) =>
    receive("sync", {
      state: { countdown: remaining ? { cueName: "free", remaining, running: true } : null },
    });
  const read = () =>
    ["countdown-display", "cue-stopwatch-countdown"].map((id) => document.getElementById(id)?.textContent);
  sync(9_500);
  expect(read()).toEqual(["0:10", "0:10"]);
  relocate({ x: 500, cause: "mark" });
  sync(8_500);
  expect(read()).toEqual(["0:09", undefined]);
  sync();
  sync(30_000);
  expect(read()).toEqual(["0:30", "0:30"]);
  sync();
  expect(read()[1]).toBeUndefined();
});

test("a device without countdown sequences that can be read takes those of the room", () => {
  const sequences = [{ name: "set change" }];
  storage.set("velmora.countdownSequences", "{broken");
  receive("sync", {
    state: { countdownSequences: sequences, countdown: { cueName: "A", remaining: 61_200, running: true } },
  });
  expect(JSON.parse(storage.get("velmora.countdownSequences")!)).toEqual(sequences);
  expect(document.getElementById("countdown-display")?.textContent).toBe("1:02");
  receive("sync", { state: { countdownSequences: [1, 2] } });
  expect(JSON.parse(storage.get("velmora.countdownSequences")!)).toEqual(sequences);
});
