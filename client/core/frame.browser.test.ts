/*
 * Checks the frame loop: the order of its slots and of the layout watchers, the length of its
 * steps, and when it asks the browser for a frame. The first four tests call `runFrame` by hand,
 * and must stay ahead of those that call `startFrames`: the loop never stops once started, and its
 * own frames would mix with theirs. Watchers join `leave`, so that none is left for the next test.
 */
import { afterEach, expect, test, vi } from "vitest";
import {
  holdFramesWhile,
  restartFrameTime,
  runFrame,
  startFrames,
  watchFrame,
  watchLayout,
} from "./frame.ts";
import { stayAwake } from "./stillness.ts";

const leave: (() => void)[] = [];
afterEach(() => {
  for (const end of leave.splice(0)) end();
  holdFramesWhile(() => false);
  vi.restoreAllMocks();
});

test("slots run in their order, and a watcher that fails stops nobody", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const seen: string[] = [];
  // They join out of order, so only the order of the slots can sort them. The crossing is recorded
  // late, and would come after the styles if the loop did not wait for it.
  leave.push(
    watchFrame("styles", () => void seen.push("styles")),
    watchFrame("cueCrossing", async () => {
      await Promise.resolve();
      seen.push("crossing");
    }),
    watchFrame("place", () => {
      throw new Error("lost its drawing");
    }),
    watchFrame("advance", () => void seen.push("advance")),
  );
  await runFrame(0);
  expect(seen).toEqual(["advance", "crossing", "styles"]);
  expect(console.error).toHaveBeenCalledWith("[RAF] place failed:", expect.any(Error));
});

test("at a frame's end everybody looks before anybody writes, and one that fails keeps out nobody", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const seen: string[] = [];
  // Used twice below: as a look that fails, and as the write that another look answers.
  const fail = () => {
    throw new Error("lost its drawing");
  };
  const watch = (name: string) =>
    watchLayout(() => {
      seen.push(`${name} looks`);
      return () => seen.push(`${name} writes`);
    });
  leave.push(
    watch("one"),
    watchLayout(fail),
    watchLayout(() => fail),
    watch("other"),
  );
  leave.push(watchFrame("styles", () => void seen.push("styles")));
  await runFrame(0);
  expect(seen).toEqual(["styles", "one looks", "other looks", "one writes", "other writes"]);
});

test("a restart steps by 0, whatever time has gone by", async () => {
  const steps: number[] = [];
  leave.push(watchFrame("advance", ({ dt }) => void steps.push(dt)));
  restartFrameTime();
  await runFrame(1000);
  await runFrame(1016);
  restartFrameTime();
  // Without the restart this step would be 59.984 seconds.
  await runFrame(61_000);
  expect(steps).toEqual([0, 0.016, 0]);
});

test("frames asked for together follow one another", async () => {
  const seen: string[] = [];
  leave.push(
    watchFrame("advance", async ({ now }) => {
      seen.push(`begin ${now}`);
      await new Promise((resolve) => setTimeout(resolve, 5));
      seen.push(`end ${now}`);
    }),
  );
  // The second and the third both wait for the first. When it ends, the second starts, and the
  // third must find it at work and wait again.
  await Promise.all([runFrame(1), runFrame(2), runFrame(3)]);
  expect(seen).toEqual(["begin 1", "end 1", "begin 2", "end 2", "begin 3", "end 3"]);
});

test("starting twice keeps one chain of frames, and a held loop goes on when let go", async () => {
  const frames: number[] = [];
  let held = true;
  holdFramesWhile(() => held);
  leave.push(watchFrame("advance", ({ now }) => void frames.push(now)));
  startFrames();
  startFrames();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(frames).toEqual([]);
  held = false;
  await vi.waitFor(() => expect(frames.length).toBeGreaterThan(3));
  // Two chains would run the slots twice for one screen frame, with the same timestamp.
  expect(new Set(frames).size).toBe(frames.length);
});

test("the first frame after a standstill knows how long that was", async () => {
  const stood = performance.now() - 3000;
  const ask = vi.spyOn(window, "requestAnimationFrame").mockImplementationOnce((frame) => {
    // Hands over a timestamp 3 seconds old. It must come later: called at once, the frame would
    // clear `pending` before the answer 1 sets it, and the loop would stand.
    setTimeout(frame, 0, stood);
    return 1;
  });
  const times: number[] = [];
  leave.push(watchFrame("styles", ({ now }) => void times.push(now)));
  startFrames();
  await vi.waitFor(() => expect(ask.mock.calls.length).toBeGreaterThan(2));
  // A frame that kept its old timestamp would make this 0.
  expect(Math.min(...times) - stood).toBeGreaterThan(2500);
});

test("the screen rests while nothing moves, and wakes at the first thing that does", async () => {
  const ask = vi.spyOn(window, "requestAnimationFrame");
  // Resting means that no animation frame is asked for in 200 ms; the slots still run, on a timer.
  const resting = async () => {
    const before = ask.mock.calls.length;
    await new Promise((resolve) => setTimeout(resolve, 200));
    return ask.mock.calls.length === before;
  };
  const rests = () => vi.waitFor(async () => expect(await resting()).toBe(true), 5000);
  let frames = 0;
  let isCounting = false;
  leave.push(
    watchFrame("signals", () => {
      frames += 1;
      if (isCounting) stayAwake();
    }),
  );
  startFrames();
  expect(await resting()).toBe(false);
  await rests();
  const before = frames;
  await vi.waitFor(() => expect(frames).toBeGreaterThan(before + 1));

  const wakers = {
    "what is written": () => document.body.append(document.createElement("i")),
    "a hand": () => dispatchEvent(new PointerEvent("pointerdown")),
    "a start": startFrames,
  };
  for (const [name, wakeUp] of Object.entries(wakers)) {
    // Rest must return before each waker, or the loop's own requests would pass for its effect.
    await rests();
    const asked = ask.mock.calls.length;
    wakeUp();
    // Leaves room for a wake-up that comes in a microtask, but not for one that waits for the next
    // beat.
    await Promise.resolve();
    expect(ask.mock.calls.length, name).toBeGreaterThan(asked);
  }
  // The slots run at rest too, so the next beat calls `stayAwake`, and each frame after it does so
  // again, though nothing on the page changes.
  isCounting = true;
  await new Promise((resolve) => setTimeout(resolve, 2000));
  expect(await resting()).toBe(false);
}, 30_000);
