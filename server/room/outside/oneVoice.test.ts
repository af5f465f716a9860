/*
 * Plays simulated pages against a rehearsed room on a fake clock and checks what outside software
 * hears. A page sends through a line that can be held up, and `run` moves time on while the pages
 * it is given answer the room; a page left out stays connected but silent. Most tests begin with
 * 4000 ms of answering, longer than the 3000 ms after which a page counts as steady.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { rehearse } from "../roomForTests.ts";

const NOTE_MS = 150;

let room: ReturnType<typeof rehearse>;
beforeEach(() => {
  // Comes before the room is made, so that the room's timers are fake ones, too.
  vi.useFakeTimers();
  room = rehearse();
});
afterEach(() => {
  room.close();
  vi.useRealTimers();
});

/** A page in step with the others: it answers the room's words and plays every cue, unless it is cut off. */
function openPage() {
  const page = room.enter();
  page.say("reset_project_state", { project: "Tide" });
  let line: "whole" | "slow" = "whole";
  let underWay: (() => void)[] = [];
  let skippedAt: number | undefined;
  const over = (say: () => void) => (line === "whole" ? say() : underWay.push(say));
  return {
    ...page,
    answer: () =>
      page.hears("sync").forEach(({ at = 0 }) => {
        over(() => page.say("sync_seen", { at, skippedAt }));
      }),
    /** The pages' frames are not at the same place. */
    play(note: number) {
      // Taken before the line is tried: a message that is held up still says when and where it was
      // played.
      const when = { at: performance.now(), elapsedTime: note * NOTE_MS + Math.random() * 40 };
      // The random argument makes the copies' texts differ, so they are matched by place: less
      // than 40 ms apart, within the 150 ms allowed.
      over(() => page.say("osc_value", { addr: "/tick", args: [note, Math.random()], ...when }));
      over(() => page.say("midi_note", { ch: 1, note, vel: 80, gate: 1, ...when }));
    },
    overlookCues() {
      skippedAt = performance.now();
    },
    stall() {
      line = "slow";
    },
    /** What was under way arrives at once. */
    recover() {
      line = "whole";
      for (const say of underWay) say();
      underWay = [];
    },
  };
}

const heardOsc = () => room.packets.map(({ args }) => args[0]);
const heardNotes = () => room.notes.map(({ note }) => note);

function run(pages: ReturnType<typeof openPage>[], ms: number) {
  for (let past = 0; past < ms; past += 10) {
    vi.advanceTimersByTime(10);
    for (const page of pages) page.answer();
  }
}

test("each note is heard once, whatever becomes of the page that speaks for all", () => {
  const pages = [openPage(), openPage(), openPage()] as const;
  const [ada, ben, eva] = pages;
  run([...pages], 4000);
  // Each runs just before the note of its number. Ada stalls at 5 and recovers at 20, so 15 notes,
  // 5 to 19, arrive late in one go and must not be heard again.
  const trouble: Record<number, () => void> = {
    5: ada.stall,
    14: () => ben.say("leader_announce", {}),
    20: ada.recover,
    25: ben.stall,
    27: ben.recover,
    33: eva.leave,
    36: () => ada.say("osc_output_state", { enabled: false }),
  };
  const notes = Array.from({ length: 40 }, (_, note) => note);
  for (const note of notes) {
    trouble[note]?.();
    for (const page of note % 2 ? pages : pages.toReversed()) {
      if (page !== eva || note < 33) page.play(note);
    }
    run([...pages], NOTE_MS);
  }
  run([...pages], 1000);
  expect(heardOsc()).toEqual(notes);
  expect(heardNotes()).toEqual(notes);
});

test("what one page alone has met, out of step, is not heard", () => {
  const pages = [openPage(), openPage()] as const;
  run([...pages], 4000);
  pages[1].play(1);
  // The first page goes on answering without telling note 1, so after 500 ms the event counts as
  // stray.
  run([...pages], 3000);
  expect(heardOsc()).toEqual([]);
});

test("what the speaking page has skipped is heard from another one, once", () => {
  const pages = [openPage(), openPage(), openPage()] as const;
  pages[0].say("score_meta", { project: "Tide", scoreWidth: 1000, duration: 100_000 });
  run([...pages], 4000);
  pages[1].play(1);
  pages[2].play(1);
  pages[0].overlookCues();
  // Far from where the room is.
  pages[1].play(99);
  // Note 99 lies at 99 * 150 = 14,850 ms of the score or just after. It counts as astray, so no
  // other page may stand in for the source, though the source skipped that moment, too.
  run([...pages], 1000);
  for (const page of pages) page.play(9);
  run([...pages], 1000);
  expect(heardOsc()).toEqual([1, 9]);
});

test("an event is known by its name, also where a save has put it elsewhere in the meantime", () => {
  const pages = [openPage(), openPage()] as const;
  const [ada, ben] = pages;
  run([...pages], 4000);
  const tell = (page: typeof ada, cue: string, elapsedTime: number) => {
    const event = { way: "here", count: 0, cue };
    const value = [cue, Math.random()];
    page.say("osc_value", { addr: "/tick", args: value, at: performance.now(), elapsedTime, event });
  };
  tell(ben, "a", 0);
  ada.overlookCues();
  run([...pages], 1000);
  // The same cue, now 5000 ms further on in the score: its name makes it a copy of what ben told,
  // while "b" at that very place is another event.
  tell(ada, "a", 5000);
  for (const page of pages) tell(page, "b", 5000);
  run([...pages], 1000);
  expect(heardOsc()).toEqual(["a", "b"]);
});

test("a cue without a name is heard once, also while one screen has yet to take up what it says now", () => {
  const [ada, ben] = [openPage(), openPage()];
  run([ada, ben], 4000);
  const tell = (page: typeof ada, cue: string, note: number) => {
    // Both notes share one place, so their words, 1 and 2, tell which copy belongs to which.
    const event = { way: "", count: 0, cue, place: 250 };
    page.say("osc_value", { addr: "/tick", args: [note], at: performance.now(), elapsedTime: 260, event });
  };
  for (const note of [1, 2]) tell(ada, `osc(${note}, old:1)`, note);
  run([ada, ben], 1000);
  ada.leave();
  for (const note of [1, 2]) tell(ben, `osc(${note}, new:1)`, note);
  run([ben], 1000);
  expect(heardOsc()).toEqual([1, 2]);
});

test("while no page answers in time, what some have played is heard all the same", () => {
  const pages = [openPage(), openPage(), openPage()] as const;
  run([...pages], 4000);
  // 1000 ms without an answer is past the 700 ms for which a page counts as awake.
  run([], 1000);
  for (const page of pages.slice(1)) page.play(1);
  run([], 1000);
  expect(heardOsc()).toEqual([1]);
});

test("a leader that no longer answers is replaced, and learns of it when it wakes", () => {
  const pages = [openPage(), openPage()] as const;
  const [ada, ben] = pages;
  ada.say("leader_announce", {});
  run([...pages], 1000);
  ada.stall();
  // Called only to discard what ben has heard so far.
  ben.hearsTypes();
  run([...pages], 1000);
  expect(ben.hearsTypes()).toEqual(["leader_step_down"]);
  ben.say("leader_announce", {});
  ada.hearsTypes();
  ada.recover();
  ada.say("anim_pos_sync", { positions: {} });
  expect(ada.hearsTypes()).toEqual(["has_leader"]);
});
