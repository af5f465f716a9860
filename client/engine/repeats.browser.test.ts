import { beforeEach, expect, test } from "vitest";
import { type RepeatState, repeats } from "../state/repeats.ts";
import { ownTransport as transport } from "../state/transport.ts";
import { defineCue } from "./defineCue.ts";
import { handleRepeatStateUpdate } from "./repeats.ts";
import { jump, openScore, play } from "./scoreForTests.ts";

const cues = ["text(value:A)", "text(value:B)"].map(
  (text, index) => `<rect x="${100 + index * 200}" width="0.5" height="20" data-velmora="${text}"/>`,
);
defineCue("cueText", { fire() {} });
/** Scripts find these names on the page. */
const page = globalThis as typeof globalThis & { executeRepeatJump?: (repeat: RepeatState) => unknown };

beforeEach(async () => {
  document.body.innerHTML = "";
  await openScore(cues.join(""));
  document.body.insertAdjacentHTML(
    "beforeend",
    `<div id="playhead"><i id="repeat-count-box" class="hidden"></i></div><i id="play-icon"></i>`,
  );
  transport.isPlaying = true;
  repeats.repeatStateMap.clear();
});

function begin(more: object, id = "A"): RepeatState {
  handleRepeatStateUpdate(id, { endId: "text(value:B)", count: 2, active: true, ready: false, ...more });
  const repeat = repeats.repeatStateMap.get(id)!;
  repeat.initialJumpDone = true;
  return repeat;
}

async function reachEnd(repeat: RepeatState): Promise<void> {
  repeat.lastTriggerTime = 0;
  play(290, 310);
  await new Promise((resolve) => setTimeout(resolve));
}

test("a section is played as often as it says, every other time backwards, and then the room stops", async () => {
  const ways: unknown[] = [];
  page.executeRepeatJump = async ({ currentlyReversing }) => {
    ways.push(currentlyReversing);
    jump(100);
  };
  const repeat = begin({ directionMode: "p", action: "stop", count: 3 });
  const box = document.getElementById("repeat-count-box")!;
  await reachEnd(repeat);
  expect([repeat.currentCount, box.textContent, box.className]).toEqual([1, "1", ""]);
  await reachEnd(repeat);
  expect([ways, transport.isPlaying]).toEqual([[true, false], true]);
  await reachEnd(repeat);
  expect([repeat.active, transport.isPlaying, transport.isMusicalPause]).toEqual([false, false, true]);
  expect([box.className, document.getElementById("playhead")!.className]).toEqual(["hidden", ""]);
});

test("of two repeats with the same end the inner one comes first", async () => {
  page.executeRepeatJump = async () => jump(100);
  const [inner, outer] = [begin({}), begin({}, "outer")];
  await reachEnd(inner);
  expect([inner.currentCount, outer.currentCount]).toEqual([1, 0]);
  await reachEnd(inner);
  expect([inner.currentCount, outer.currentCount]).toEqual([2, 1]);
});

test("after the last pass the playhead goes to the cue named", async () => {
  const repeat = begin({ count: 1, resumeId: "text(value:A)" });
  await reachEnd(repeat);
  expect([transport.playheadX, repeat.active]).toEqual([100, false]);
});

test("the server's word leaves alone what belongs to this page", () => {
  const repeat = begin({});
  expect(repeat.ready).toBe(true);
  handleRepeatStateUpdate("A", { count: 7, initialJumpDone: false });
  expect(repeats.repeatStateMap.get("A")).toMatchObject({
    count: 7,
    initialJumpDone: true,
    endId: "text(value:B)",
  });
});
