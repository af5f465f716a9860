import { expect, test, vi } from "vitest";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { makePageTurner, type PagePlan } from "./pageTurner.ts";

function planOf(text: string, at = 0, seed = 1): PagePlan {
  const cue = parseCueToAST(text);
  if (cue?.type !== "cuePage") throw new Error(text);
  return { pattern: cue.pattern, onCompletion: cue.onCompletion, sched: { seed, at } };
}

/** A device whose time passes as it is told. */
function openDevice(missing: readonly string[] = []) {
  const shown: string[] = [];
  let now = 0;
  let look = () => {};
  const turner = makePageTurner({
    roomNow: () => now,
    drawSeed: () => 99,
    async show({ page, endsAt }) {
      look();
      shown.push(page);
      if (missing.includes(page)) return false;
      const place = shown.length;
      while (shown.length === place && (endsAt() ?? Number.POSITIVE_INFINITY) > now) {
        await new Promise<void>((resolve) => {
          look = resolve;
        });
      }
      return true;
    },
    lookAgain: () => look(),
  });
  return {
    turner,
    shown,
    async goTo(ms: number) {
      now = ms;
      look();
      await new Promise((resolve) => setTimeout(resolve));
    },
  };
}

test("two performers who skip a page at once skip one page, and the next counts from the earlier of them", async () => {
  const [ada, ben] = [openDevice(), openDevice()];
  const plan = planOf("page(Pseq(a:10, b:10, c:10))");
  const ends = [ada, ben].map(({ turner }) => turner.play(plan));
  await ada.goTo(3000);
  await ben.goTo(3010);
  const [first, second] = [ada.turner.skipForAll()!, ben.turner.skipForAll()!];
  ben.turner.hearSkip(first);
  ada.turner.hearSkip(second);
  for (const device of [ada, ben]) {
    await device.goTo(12_999);
    expect(device.shown).toEqual(["a", "b"]);
    await device.goTo(13_000);
    expect(device.shown).toEqual(["a", "b", "c"]);
    await device.goTo(23_000);
  }
  expect(await Promise.all(ends)).toEqual(["over", "over"]);
});

test("whoever goes ahead alone is left alone until the pages are over", async () => {
  const { turner, shown, goTo } = openDevice();
  const plan = planOf("page(Pseq(a:10, b:10))", 100);
  const end = turner.play(plan);
  await goTo(1000);
  turner.skipForMe();
  await goTo(1001);
  turner.hearSkip({ at: 1001 });
  await goTo(2000);
  expect(shown).toEqual(["a", "b"]);
  expect(turner.skipForAll()).toBeNull();
  await goTo(2001);
  expect(await end).toBe("over alone");
});

test("pages that cannot be shown do not follow each other for ever", async () => {
  const { turner, shown } = openDevice(["a", "b"]);
  expect(await turner.play(planOf("page(Pseq([a:1, b:1], inf))"))).toBe("over");
  expect(shown).toEqual(["a", "b"]);
  expect(await turner.play(planOf("page(Pscale(a))"))).toBe("empty");
});

test("another server's clock moves the end of a page with it", async () => {
  const { turner, shown, goTo } = openDevice();
  void turner.play(planOf("page(Pseq(a:10, b:10))"));
  await goTo(5000);
  turner.shiftClock(-4900);
  await goTo(5099);
  expect(shown).toEqual(["a"]);
  await vi.waitFor(async () => {
    await goTo(5100);
    expect(shown).toEqual(["a", "b"]);
  });
});
