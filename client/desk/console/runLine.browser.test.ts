/*
 * Runs console lines against a small score in a real page, and checks what was fired, what the log
 * says and what went to the room. Target, log and recorded calls live in shared modules, so they
 * are reset before each test, and the score is opened anew.
 */
import { beforeEach, expect, test, vi } from "vitest";
import "../../cues/oscCtrl/oscCtrl.ts";
import "../../cues/osc/oscCue.ts";
import "../../cues/metronome/metronome.ts";
import "../../cues/rotate/rotate.ts";
import { animationsOn, runningAnimations } from "../../animation/registry.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage, setSocketEnabled } from "../../core/room.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { isDedicatedView } from "../../state/view.ts";
import { enterCueBrowse } from "./browseCues.ts";
import { clearOutput, output } from "./consoleLog.ts";
import { fetchScoreElements } from "./cueList.ts";
import { editor, getCurrentLineAt } from "./editors.ts";
import { pickButton, togglePicking } from "./picking.ts";
import "./relayedLines.ts";
import { executeAll, executeLine } from "./runLine.ts";
import { clearTarget, resolveTarget, targetInput } from "./target.ts";

// With spy, the real functions still run and their calls are recorded, until a test puts something
// else in their place.
vi.mock("../../engine/fireCue.ts", { spy: true });
vi.mock("../../state/view.ts", { spy: true });
const said = openLineForTests();

/**
 * The shapes differ in how they can be named: box and wheel have an id and a uid, lane has only an
 * id, and the circle has neither.
 */
const score = `
  <rect id="box" data-velmora="rotate(values:90, uid:box1, trig:click)" width="40" height="40" />
  <rect id="wheel" data-velmora="rotate(dur:2, uid:wheel1)" x="300" width="40" height="40" />
  <path id="lane" d="M 100 0 L 200 50" />
  <circle data-velmora="rotate(values:90, trig:click)" r="5" />`;

beforeEach(async () => {
  // The project's name becomes part of the address from which the score's file is fetched, as the
  // test of cue browsing relies on.
  history.replaceState(null, "", "?project=Tide");
  vi.mocked(isDedicatedView).mockReturnValue(false);
  clearTarget();
  clearOutput();
  vi.mocked(fireCue).mockClear();
  await openScore(score);
  const panel = document.createElement("div");
  // Picking tells the console from the score by this id. Without it, a click on the editor would
  // count as one on the score.
  panel.id = "livecode-panel";
  panel.append(editor, output, pickButton);
  document.body.append(panel);
  editor.value = "";
  // Vitest runs the returned function after each test.
  return () => history.replaceState(null, "", "?");
});

const log = () =>
  Array.from(output.children, (line) => `${line.getAttribute("data-kind")}: ${line.textContent}`);
/**
 * Null stands for a cue that was fired without an element.
 */
const firedOn = () => vi.mocked(fireCue).mock.calls.map(([, options]) => options?.element?.id ?? null);

test("a cue that moves something runs on the named element, on a part of its name, or on the chosen one", () => {
  executeLine("rotate(45)");
  executeLine("metro(bpm:100)");
  for (const line of ["box1 > rotate(45)", "box > rotate(46)", "ox > rotate(47)", "nobody > rotate(48)"])
    executeLine(line);
  // The name only stands in the field, and nobody has confirmed it. Running the next line takes it
  // up, which is why the log has target: box1 before that line's ok.
  targetInput.value = "box1";
  executeLine("rotate(49)");
  executeLine("osc(addr:a)");
  // Box is found by its uid, its id, a part of its name and as the chosen target. The two lines
  // without a target and the one for nobody fired nothing, and osc needs no element.
  expect(firedOn()).toEqual(["box", "box", "box", "box", null]);
  expect(log()).toEqual([
    "err: no target -- use  targetId > expr  or pick an element",
    "err: no target -- use  targetId > expr  or pick an element",
    "ok: box1 > rotate(45)",
    "ok: box > rotate(46)",
    "ok: ox > rotate(47)",
    "err: target not found: nobody",
    "info: target: box1",
    "ok: rotate(49)",
    "ok: osc(addr:a)",
  ]);
});

test("a mistake says what and where, and the next line still runs", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Only the first call throws, so the last line reaches the real function.
  vi.mocked(fireCue).mockImplementationOnce(() => {
    throw new Error("out of paper");
  });
  // The second line begins with a sound cue, but the stray parenthesis after it spoils the whole
  // line, so none of it is fired.
  editor.value = "osc(addr:a)\nosc(addr:b) osc(addr)c)\nosc(addr:d)";
  executeAll();
  expect(log()).toEqual([
    "err: out of paper",
    expect.stringMatching(/^err: .+, at character \d+: .*▸/),
    "ok: osc(addr:d)",
  ]);
  expect(vi.mocked(fireCue).mock.calls.map(([cue]) => cue)).toEqual(["osc(addr:a)", "osc(addr:d)"]);
});

// The last column gives the duration of each animation on the group, by uid, once the typed one of
// 4 seconds has run. In the first two cases it takes over the uid own. In the third, own keeps its
// 2 seconds, and the typed one stands beside it under the element's id.
test.each([
  ["one at work", "rotate(dur:2, uid:own)", { own: 4 }],
  ["one that the playhead has yet to meet", "rotate(dur:2, uid:own, trig:playhead)", { own: 4 }],
  ["but not of one that fades in with its cue", "rotate(dur:2, uid:own, init:fadein(1))", { own: 2, hub: 4 }],
])("a typed movement takes the place of the score's own, %s", async (_name, cue, durations) => {
  await openScore(`<g id="hub" data-velmora="${cue}"><rect width="40" height="40" /></g>`);
  executeLine("hub > rotate(dur:4)");
  const present = animationsOn(document.getElementById("hub")!);
  expect(Object.fromEntries(present.map(({ uid, cfg }) => [uid, cfg.dur]))).toEqual(durations);
});

test("a line of control that is typed again takes the place of the last one", () => {
  for (const addr of ["a", "b"]) executeLine(`lane > oscCtrl(addr:${addr})`);
  // If the control for a were still running beside the one for b, there would be more than one.
  expect(runningAnimations.size).toBe(1);
  expect(log()).toEqual(["ok: lane > oscCtrl(addr:a)", "ok: lane > oscCtrl(addr:b)"]);
});

test("a score that was read again is no reason to lose the target", async () => {
  resolveTarget("box1");
  targetInput.value = "box1";
  await openScore(score);
  executeLine("rotate(45)");
  // This compares identity, so the cue must run on the box that is in the page now, not on one
  // held from before the score was read again.
  expect(vi.mocked(fireCue).mock.lastCall?.[1]?.element).toBe(document.getElementById("box"));
});

test("a click on the score picks what lies there, and the score does not hear of it", () => {
  const heard = vi.fn();
  const box = document.getElementById("box")!;
  for (const type of ["pointerdown", "pointerup", "click"]) box.addEventListener(type, heard);
  const click = (at: Element) => {
    for (const type of ["pointerover", "pointerdown", "pointerup", "click"])
      at.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true }));
  };
  editor.value = "osc(addr:a)\nold > rotate(45)";
  // The first line has 11 characters and a line break, so the second starts at 12, and 15 lies
  // just behind old. Picking must rewrite that line and leave the first alone.
  editor.setSelectionRange(15, 15);
  togglePicking();
  click(box);
  expect(editor.value).toBe("osc(addr:a)\nbox1 > rotate(values:90, uid:box1, trig:click)");
  // The score heard nothing, and the mark of hovering has given way to that of the chosen target.
  expect([heard.mock.calls, box.classList.value, targetInput.value]).toEqual([
    [],
    "livecode-selected",
    "box1",
  ]);
  expect(getCurrentLineAt()).toContain("box1 >");
  click(box);
  // The first pick ended the mode, so the same click now reaches the box with all three events it
  // listens for.
  expect(heard).toHaveBeenCalledTimes(3);
});

test("without a score, lines go to the pages that have one, and what is not sent is not called done", () => {
  vi.mocked(isDedicatedView).mockReturnValue(true);
  executeLine("rotate(45)");
  resolveTarget("box1");
  executeLine("rotate(45)");
  executeLine("osc(addr:a)");
  setSocketEnabled(false);
  executeLine("osc(addr:b)");
  // The first rotate had no target and the last line had no connection, so neither is among the
  // messages.
  expect(said).toEqual([
    { type: "livecode_exec", cueExpr: "rotate(45)", targetId: "box1" },
    { type: "livecode_exec", cueExpr: "osc(addr:a)", targetId: null },
  ]);
  // The first two entries are passed over: they belong to the line without a target and to the
  // choice of box1.
  expect(log().slice(2)).toEqual([
    "ok: rotate(45)",
    "ok: osc(addr:a)",
    "err: not sent: there is no connection to the room",
  ]);
  expect(fireCue).not.toHaveBeenCalled();
});

test("pages with a score run what comes, also on an animation that only the page has named", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const nameless = document.querySelector("circle")!;
  // The circle's uid is not in the score's text, so the page must have given it. A relayed name
  // has to fit as a whole: lan finds nothing, although a typed line accepts a part of a name.
  for (const targetId of [nameless.getAttribute("data-anim-uid"), "lane", "lan"])
    handleSocketMessage(JSON.stringify({ type: "livecode_exec", cueExpr: "rotate(1)", targetId }));
  const elements = vi.mocked(fireCue).mock.calls.map(([, options]) => options?.element);
  expect(elements).toEqual([nameless, document.getElementById("lane")]);
});

test("the cues of a score that is not shown can be walked through, also those that have left the log", async () => {
  const cues = Array.from({ length: 60 }, (_, index) => `<path id="osc(addr:a${index}) " />`);
  const ask = fetch;
  // Only the request for the score's file is answered here. The rest goes to the real fetch, which
  // was kept before the stub took its place.
  vi.stubGlobal("fetch", (address: string, options?: RequestInit) =>
    address === "/scores/Tide/score.svg"
      ? Promise.resolve(
          new Response(`<svg xmlns="http://www.w3.org/2000/svg" id="layer1">${cues.join("")}</svg>`),
        )
      : ask(address, options),
  );
  await fetchScoreElements();
  // The log holds 50 entries, fewer than the 60 cues, so browsing cannot depend on what is still
  // to be seen there.
  expect(output.childElementCount).toBe(50);
  const press = (key: string) =>
    editor.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  enterCueBrowse();
  enterCueBrowse();
  // From a0, ArrowDown and j lead to a2 and k leads back to a1. The x changes nothing, Enter
  // writes the cue without the blank at the end of its id, and entering twice counts as once.
  for (const key of ["ArrowDown", "j", "k", "x", "Enter"]) press(key);
  expect(editor.value).toBe("osc(addr:a1)");
  // dispatchEvent returns true if nobody prevented the default, so browsing is over and j is an
  // ordinary letter again.
  expect(press("j")).toBe(true);
});

test("audiopath tells the folder, and where the host chooses another one", async () => {
  vi.stubGlobal("fetch", async () => Response.json({ active: true, path: "/a" }));
  executeLine("AUDIOPATH( )");
  // The folder is known only once the request is answered, so the log has to be waited for.
  await vi.waitFor(() => expect(log()).toEqual(["ok: audiopath: /a"]));
  executeLine("audiopath('/b c')");
  expect(log().at(-1)).toMatch("err: audiopath: the folder is chosen at /host");
});
