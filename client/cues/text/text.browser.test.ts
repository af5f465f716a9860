/*
 * Runs text cues on a real drawing in the browser and compares what stands on the page with what
 * should. The clock is faked: a test starts cues by playhead, press or message, lets time go by
 * with pass, which also runs the frames, and then reads the text areas. Messages of the room are
 * fed in through handleSocketMessage, mostly by relay, while told gathers what this screen sends.
 * Each test gets a drawing scope of its own, and ending that scope is what clears its texts.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type MessageFields, writeMessage } from "../../../common/messages.ts";
import { runFrame } from "../../core/frame.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { makeScope } from "../../core/scope.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { unregisterSingleCue } from "../../engine/registerCue.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { endView } from "../../state/pageView.ts";
import { project, replaceDrawingScope } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { byHand, passageNow } from "../../transport/jumps/eventIdentity.ts";
import { relocate } from "../../transport/jumps/relocate.ts";
import { roomNow } from "../../transport/room/roomNow.ts";
import "../../engine/stopCue.ts";
import "./text.ts";

const told = openLineForTests();

beforeAll(() => {
  // The clock stands still until a test moves it. Frames are not part of the faked timers, so pass
  // has to run them itself.
  vi.useFakeTimers({ toFake: ["performance", "setTimeout", "clearTimeout"] });
  return () => vi.useRealTimers();
});
// The function returned here runs after each test. It ends the drawing scope first, so that the
// texts are gone before the clock moves on.
beforeEach(() => {
  project.currentProject = "piece";
  project._projectLoaded = true;
  replaceDrawingScope(makeScope());
  return () => {
    replaceDrawingScope(null);
    // No start is an echo of one in the test before.
    vi.advanceTimersByTime(2000);
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  };
});

/** Each cue on an element of its own, `cue0` at 100, `cue1` at 200 and so on. */
async function draw(...cues: string[]): Promise<void> {
  const elements = cues.map(
    (cue, index) =>
      `<rect id="cue${index}" data-velmora="${cue}" style="opacity: 0.7" x="${index * 100 + 100}" width="50" height="50"/>`,
  );
  await openScore(`<g>${elements.join("")}</g>`);
}

/** Lets time go by, a frame every 50 ms. */
async function pass(ms: number): Promise<void> {
  // The first round runs a frame without moving the clock. So pass(0) is one frame at the present
  // time, and pass(100) is three frames, at 0, 50 and 100 ms.
  for (let gone = 0; gone <= ms; gone += 50) {
    if (gone > 0) vi.advanceTimersByTime(50);
    await runFrame(performance.now());
    // What a frame has ended goes on before the next one.
    for (let turn = 0; turn < 20; turn++) await Promise.resolve();
  }
}

/**
 * The containers of all modes. The question of the teleprompter is not among them, so seen() never
 * reports it.
 */
const TEXTS = ".cue-text-overlay, .cue-text-scroll-container, .cue-text-ticker-container, .cue-text-reveal";
const areas = () => [...document.querySelectorAll<HTMLElement>(TEXTS)];
const seen = () => areas().map(({ textContent }) => textContent);
const cueElement = (index = 0) => document.getElementById(`cue${index}`)!;
/**
 * Plays the part of another screen that announces a text. Fields given by a test replace the uid
 * and cueId of `cue0`.
 */
const relay = (fields: Partial<MessageFields<"cueText">>) =>
  handleSocketMessage(writeMessage("cueText", { uid: "cue0", cueId: "cue0", ...fields }));

/**
 * Sends pointer events alone, without a click. Taking a text away by touching it is tested with
 * click() instead.
 */
function press(area: Element): void {
  for (const type of ["pointerdown", "pointerup"])
    area.dispatchEvent(new PointerEvent(type, { bubbles: true, button: 0 }));
}

test("a text goes as somebody goes back to before its cue, and no jump within the music takes it away", async () => {
  await draw("text(pick:'a', dur:60, next:cue1)", "text(pick:'b', dur:60)");
  // The cue stands at 100. Jumps to 300 and to 110 land behind it and leave the text, while 50
  // lies before it. The cue at 200 must not start from being jumped over.
  for (const [x, left] of [
    [300, ["a"]],
    [110, ["a"]],
    [50, []],
  ] as const) {
    play(90, 120);
    await pass(500);
    relocate({ x, cause: "mark" });
    expect(seen()).toEqual(left);
  }
});

test("a text of the others goes as well where the score goes back to before its cue", async () => {
  await draw("text(pick:'a', dur:60)");
  relocate({ x: 300, cause: "restore" });
  await reachMoment("playable");
  const cue = parseCueToAST("text(pick:'a', dur:60)");
  // This text comes from the room as one already standing, not from the playhead of this screen.
  // The jump to 50 has to end it all the same.
  const text = { kind: "text", uid: "cue0", element: "cue0", cue, since: performance.now(), isOver: false };
  handleSocketMessage(writeMessage("standing_cues", { project: "piece", cues: [text] }));
  await pass(500);
  expect(seen()).toEqual(["a"]);
  relocate({ x: 50, cause: "room jump" });
  expect(seen()).toEqual([]);
});

test("items follow each other for their times and passes, then comes what is next", async () => {
  await draw("text(cycle:['a', '2:b'], dur:1, loop:2, fade:100, next:cue1)", "text(pick:'over', dur:9)");
  play(120);
  const shown: string[] = [];
  // A look at 450 ms into each second, when the fade of 100 ms is over and a single item is left.
  // One pass takes 3 s, 1 for a and 2 for b, so two passes fill six looks and the seventh finds
  // the next cue.
  for (let second = 0; second < 7; second++) {
    await pass(450);
    shown.push(seen().join());
    await pass(550);
  }
  expect(shown).toEqual(["a", "b", "b", "a", "b", "b", "over"]);
});

test("a screen that was asleep shows what the others show", async () => {
  await draw("text(cycle:['a', 'b', 'c'], dur:1, loop:0)");
  play(120);
  await pass(500);
  // Time goes by without a frame, as on a sleeping screen. At 7900 ms two passes of 3 s are over
  // and 1900 ms of the third are gone, which is the time of b.
  vi.advanceTimersByTime(7000);
  await pass(400);
  expect(seen()).toEqual(["b"]);
});

test.each([
  ["this screen's start comes first", ["own", "room"], "c"],
  ["the room's start comes first", ["room", "own"], "c"],
  ["the room starts it again", ["room", "room"], "c"],
])("%s: it starts once, and the room's choice holds", async (_, starts, expected) => {
  // With 0 this screen would draw the first item, a. So a c can only come from the room's
  // selectedIndex of 2.
  vi.spyOn(Math, "random").mockReturnValue(0);
  await draw("text(pick:['a', 'b', 'c'], sync:true, dur:5, fade:50)");
  handleSocketMessage(writeMessage("sync", {}));
  for (const [time, by] of starts.entries()) {
    // Only the row in which the room starts twice marks its second message with `again`. In the
    // first row the room's message meets a start that this screen has already made.
    const event = {
      ...passageNow(),
      cue: "cue0 cueText",
      step: starts[0] === by && time > 0 ? "again" : undefined,
    };
    if (by === "own") play(120);
    else relay({ selectedIndex: 2, event });
    await pass(100);
  }
  expect(seen()).toEqual([expected]);
});

test("all screens show the same word over a shape without an id", async () => {
  const cue = "text(pick:['a', 'b', 'c'], sync:true, dur:5, fade:50)";
  const drawing = [100, 300].map((x) => `<rect data-velmora="${cue}" x="${x}" width="50" height="50"/>`);
  await openScore(drawing.join(""));
  // 0.5 of three items gives index 1, so b is drawn.
  vi.spyOn(Math, "random").mockReturnValue(0.5);
  told.length = 0;
  play(320);
  await pass(100);
  const sent = told.find(({ type }) => type === "cueText");
  // From here the page plays a second screen: the scope is new, the same drawing is opened again
  // and no playhead runs. The text can only come from the message sent before, which has to find
  // its shape although neither shape has an id.
  replaceDrawingScope(makeScope());
  await pass(2000);
  await openScore(drawing.join(""));
  handleSocketMessage(JSON.stringify(sent));
  await pass(100);
  expect(seen()).toEqual(["b"]);
});

test("where one text brings the next, every screen goes on by itself", async () => {
  await draw(`text(pick:'a', dur:1, fade:50, next:'text(pick:b, uid:second, dur:2, fade:50)')`);
  play(120);
  await pass(200);
  expect(told.map(({ type }) => type)).toContain("cueText");
  // Emptied so that only later messages count. The second text begins after the first one's second
  // and its fade, and must do so without announcing itself.
  told.length = 0;
  await pass(1000);
  expect(seen()).toEqual(["b"]);
  expect(told).toEqual([]);
  // A screen that still announces it starts nothing anew.
  relay({ uid: "second" });
  await pass(300);
  expect(seen()).toEqual(["b"]);
  // This brings the clock to 3500 ms. The second text began shortly after 1000 ms and lasts 2 s,
  // so it is over.
  await pass(2000);
  expect(seen()).toEqual([]);
});

test("a text that a live coder writes shows the room's choice as well", async () => {
  vi.spyOn(Math, "random").mockReturnValue(0);
  await draw();
  fireCue("text(pick:['a', 'b'], sync:true, uid:poem)", { force: true });
  await pass(100);
  // This screen has drawn a, as the random number is 0. There is no shape to go by here, so the
  // room's choice of b is matched by the uid.
  relay({ uid: "poem", cueId: "poem", selectedIndex: 1 });
  await pass(100);
  expect(seen()).toEqual(["b"]);
});

test("a choice that does not fit leaves nothing behind", async () => {
  const complain = vi.spyOn(console, "error").mockImplementation(() => {});
  await draw("text(pick:['a', 'b'], sync:true, target:self, hide:true)");
  play(120);
  await pass(100);
  // Two items have the indexes 0 and 1, so 7 names none. The failure has to be logged and must
  // leave no overlay standing.
  relay({ selectedIndex: 7 });
  await pass(100);
  expect(seen()).toEqual([]);
  expect(complain.mock.lastCall?.[0]).toBe("[cueText] Error:");
});

test.each<[string, () => void]>([
  ["a press on it", () => areas()[0]!.click()],
  ["another view", endView],
  ["the end of its cue", () => unregisterSingleCue(cueElement())],
  ["another project", () => replaceDrawingScope(null)],
])("%s ends every kind of text at once, and nothing follows it", async (_, end) => {
  // The texts must be gone right after end(), before another frame runs. The long pass then gives
  // the next cue time to appear if it were still to come.
  for (const mode of ["pick", "cycle", "shuffle", "ticker", "reveal"]) {
    replaceDrawingScope(makeScope());
    await draw(`text(${mode}:['a', 'b'], dur:1, next:cue1)`, "text(pick:'next', dur:9)");
    play(120);
    await pass(200);
    // Only the beginning is compared, since pick and shuffle may start with either item and other
    // modes may show more than one.
    expect(seen().join()).toMatch(/^[ab]/);
    end();
    expect(seen()).toEqual([]);
    await pass(10_000);
    expect(seen()).toEqual([]);
  }
});

test("its element gives way to a text, and comes back as it was", async () => {
  await draw("text(pick:'a', target:cue1, hide:1, dur:1, fade:100)", "text(pick:'b', trig:none)");
  play(120);
  await pass(500);
  expect(cueElement(1).style.opacity).toBe("0");
  await pass(1000);
  // Every shape is drawn with an opacity of 0.7, so coming back as it was can be told from merely
  // becoming visible. At 1500 ms the second of showing and the fade of 100 ms are over.
  expect(cueElement(1).style.opacity).toBe("0.7");
  expect(cueElement(0).style.visibility).toBe("hidden");
});

test("a text that comes late to a shape out of sight stays there, and not at the edge of the window", async () => {
  await draw("text(cycle:['a'], hold:true, target:self, dur:1)");
  // Far outside the window. The empty marginLeft below tells that the text has not been moved
  // sideways to bring it into view.
  cueElement().setAttribute("x", "9000");
  relay({});
  await pass(1500);
  expect([seen(), areas()[0]!.style.marginLeft]).toEqual([["a"], ""]);
});

test.each(["self", "cue0"])(
  "a cue that holds is seen before its start and after its end, over target:%s",
  async (target) => {
    await draw(`text(cycle:['a', 'b'], hold:true, target:${target}, dur:1)`);
    // Nothing has played yet, and the first item is there already because the cue holds. After
    // both items have had their second, the last one stays.
    await pass(0);
    expect(seen()).toEqual(["a"]);
    play(120);
    await pass(2500);
    expect(seen()).toEqual(["b"]);
    // The held text has to follow its shape within one frame, with its left at the middle of the
    // shape.
    cueElement().setAttribute("x", "180");
    await pass(0);
    const { x, width } = cueElement().getBoundingClientRect();
    expect(Number.parseFloat(areas()[0]!.style.left)).toBeCloseTo(x + width / 2, 0);
    // A new start begins with a again, and the held b must not remain beside it.
    relay({});
    await pass(100);
    expect(seen()).toEqual(["a"]);
  },
);

test("words that a text has brought and that stay are not seen before it in the next run-through", async () => {
  await draw(`text(cycle:['a'], dur:1, next:'text(cycle:[b], hold:true)')`);
  play(120);
  await pass(3000);
  expect(seen()).toEqual(["b"]);
  // A cue of the drawing that holds shows its first item before its start. This b was brought by
  // another text, so after the rewind it has to wait for that text.
  relocate({ x: 0, cause: "rewind" });
  await pass(500);
  expect(seen()).toEqual([]);
});

test("words that a button has brought and that stay go as the run-through ends", async () => {
  await draw("button(trigger:text(cycle:['a'], hold:true, dur:1))");
  // Both a rewind and a stop end the run-through. The loop starts the text anew for each, since
  // the one before has taken it away.
  const ends = [() => relocate({ x: 0, cause: "rewind" }), () => fireCue("stop()", { force: true })];
  for (const end of ends) {
    byHand(() => fireCue("text(cycle:['a'], hold:true, dur:1)", { element: cueElement(), force: true }));
    await pass(2000);
    expect(seen()).toEqual(["a"]);
    end();
    await pass(500);
    expect(seen()).toEqual([]);
  }
});

test.each([
  ["#fdfbf4", false],
  ["#102030", true],
])("a text suits the drawing that it stands on, of %s, and its size", async (paper, isOnDark) => {
  // The shape itself has no fill, so it is the paper behind it that decides whether the text
  // stands on a dark ground.
  const svg = await openScore(
    `<rect width="1000" height="100" fill="${paper}"/><rect id="cue0" width="50" height="50" fill="none"/>`,
  );
  Object.assign(svg.style, { width: "4000px", height: "400px" });
  const cue = "text(pick:'a', dur:9, target:self, style:'position:fixed')";
  fireCue(cue, { element: cueElement(), force: true });
  await pass(50);
  const [text] = areas();
  expect([text!.classList.contains("is-on-dark"), text!.style.getPropertyValue("--size")]).toEqual([
    isOnDark,
    "0.5",
  ]);
});

test("a text revealed in the drawing hangs from its element, line by line, and goes at its end", async () => {
  const more = "target:self, offsetY:3, width:70, dur:1, linger:1, fadeout:1, hold:true";
  await draw(`text(reveal:['one', 'words that are wrapped'], ${more}, style:'font-size:10px;color:#f00')`);
  play(120);
  const lines = () => [...document.querySelectorAll("g > .cue-text-reveal text")];
  await pass(500);
  expect(lines().map(({ textContent }) => textContent)).toEqual(["one"]);
  await pass(1000);
  expect(lines().length).toBeGreaterThan(2);
  const block = document.querySelector<SVGGElement>(".cue-text-reveal")!;
  // The shape begins at x 100 and, without a y, at 0. Its height of 50 and the offsetY of 3 put
  // the block at 53.
  const { e, f } = block.transform.baseVal.consolidate()!.matrix;
  expect([e, f]).toEqual([expect.closeTo(100), expect.closeTo(53)]);
  expect(block.getBBox().width).toBeLessThanOrEqual(70);
  // Two items of 1 s, 1 s of lingering and 1 s of fading make 4 s, and the clock is now at 4100
  // ms. The lines are gone although the cue holds.
  await pass(2600);
  expect(lines()).toEqual([]);
});

test("a toggle is switched off by the next press, also after quick ones", async () => {
  await draw("text(pick:'a', trig:toggle, dur:60)");
  const after: string[] = [];
  for (let count = 0; count < 4; count++) {
    press(cueElement());
    // The first three presses fall on the same moment of the clock, with just a frame between
    // them, and the fourth comes 200 ms later. Each has to switch the text over.
    await pass(count < 2 ? 0 : 200);
    after.push(seen().join());
  }
  expect(after).toEqual(["a", "", "a", ""]);
});

test("a toggle that somebody else has switched on just now stays on, and goes with a later press", async () => {
  await draw("text(pick:'a', trig:toggle, dur:60)");
  relay({ event: { ...passageNow(), cue: "cue0", isByHand: true, moment: roomNow(), device: "another" } });
  // The press at 200 ms comes so soon after the other device's start that it must not switch the
  // text off. The one at 900 ms does.
  for (const [ms, expected] of [
    [200, ["a"]],
    [600, []],
  ] as const) {
    await pass(ms);
    press(cueElement());
    await pass(100);
    expect(seen()).toEqual(expected);
  }
});

test("a text that a touch elsewhere takes away goes here as well, unless it has begun since", async () => {
  await draw("text(pick:'a', trig:toggle, dur:60)");
  press(cueElement());
  await pass(100);
  const now = performance.now();
  // Question and answer carry the same time, which sets the room's clock equal to this page's, so
  // that the moments below can be compared with the start of the text.
  handleSocketMessage(writeMessage("time_pong", { t0: now, serverNow: now }));
  // The text began 100 ms ago. An end from 500 ms ago belongs to an earlier showing and is passed
  // over, while an end from now takes the text away.
  const after = [now - 500, now].map((at) => {
    relay({ isOver: true, at });
    return seen().join();
  });
  expect(after).toEqual(["a", ""]);
  press(cueElement());
  await pass(100);
  expect(seen()).toEqual(["a"]);
});

test("who comes late does not see a text of a page that a touch has taken away", async () => {
  await draw("text(pick:'a', trig:toggle, autostart:1, dur:60)");
  await pass(100);
  expect(seen()).toEqual(["a"]);
  await reachMoment("playable");
  // The cue has started by itself here, but the room reports it as over. That ends it without
  // barring a new start by a press.
  const cues = [
    { kind: "text", uid: "cue0", element: "cue0", since: performance.now() - 9000, isOver: true },
  ];
  handleSocketMessage(writeMessage("standing_cues", { project: "piece", cues }));
  expect(seen()).toEqual([]);
  press(cueElement());
  await pass(100);
  expect(seen()).toEqual(["a"]);
});

test("a text with an extent is there while the playhead is", async () => {
  await draw("text(pick:'a', trig:extent, dur:60)");
  document.body.insertAdjacentHTML("beforeend", '<i id="playhead" style="position: fixed; width: 2px"></i>');
  const { left, right } = cueElement().getBoundingClientRect();
  const shown: string[] = [];
  // The playhead is 2 px wide. At left - 3 it ends 1 px before the shape, at right + 3 it is past
  // it, and the two places between touch it.
  for (const x of [left - 3, left + 1, right - 1, right + 3]) {
    document.getElementById("playhead")!.style.left = `${x}px`;
    await pass(50);
    shown.push(seen().join());
  }
  expect(shown).toEqual(["", "a", "a", ""]);
});

test("of many texts with an extent, none is missed for long", async () => {
  await draw(...Array.from({ length: 40 }, (_, index) => `text(pick:'${index}', trig:extent, dur:60)`));
  const { x } = cueElement(33).getBoundingClientRect();
  document.body.insertAdjacentHTML(
    "beforeend",
    `<i id="playhead" style="position: fixed; left: ${x + 2}px"></i>`,
  );
  // Five frames, within which the shape numbered 33 must have had its turn even if a frame does
  // not look at all 40.
  await pass(200);
  expect(seen()).toEqual(["33"]);
});

test("a file is looked for in the project, then among those of all, and never on another machine", async () => {
  const asked: string[] = [];
  // Answers only for addresses that begin with `shared`, so each search goes on to its last place.
  // What was asked, and in which order, is compared at the end.
  vi.stubGlobal("fetch", async (address: string) => {
    asked.push(address);
    return new Response("one;two", { status: address.startsWith("shared") ? 200 : 404 });
  });
  await draw("text(cycle:'a b.txt')", "text(pick:'//elsewhere/a.txt')", "text(pick:'/none/a.txt')");
  for (const [x, text] of [
    [120, "one"],
    [220, "[Missing file: //elsewhere/a.txt]"],
    [320, "[Missing file: /none/a.txt]"],
  ] as const) {
    play(x);
    // toContain, because the text of an earlier cue may still stand beside the new one.
    await vi.waitFor(() => expect(seen()).toContain(text), { interval: 5 });
  }
  expect(asked).toEqual([
    "scores/piece/texts/a%20b.txt",
    "scores/piece/text/a%20b.txt",
    "shared/text/a%20b.txt",
    "/none/a.txt",
  ]);
});

test("a speaker holds the teleprompter with one touch, and closes it after a question", async () => {
  await draw("text(scroll:['a', 'b'], speed:1, target:self)");
  play(120);
  await pass(50);
  const box = areas()[0]!;
  const [motion] = box.firstElementChild!.getAnimations();
  const touch = async (times: number) => {
    // The 300 ms afterwards are the time for which a click waits for a second one. Without them a
    // single touch would not yet have taken effect.
    for (; times > 0; times--) box.click();
    await pass(300);
  };
  await touch(1);
  expect(motion!.playState).toBe("paused");
  await touch(1);
  expect(motion!.playState).toBe("running");

  const ask = () => [...document.querySelectorAll<HTMLElement>(".cue-text-confirm button")];
  await touch(2);
  expect([motion!.playState, ask().map(({ textContent }) => textContent)]).toEqual([
    "paused",
    ["Close", "Cancel"],
  ]);
  // Cancel lets the text run on, since it was running before the question. Close, in the next
  // round, has to remove both the text and the question.
  ask()[1]!.click();
  await pass(50);
  expect(motion!.playState).toBe("running");
  await touch(2);
  ask()[0]!.click();
  await pass(50);
  expect([seen(), ask()]).toEqual([[], []]);
});
