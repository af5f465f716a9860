import { beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { announce } from "../../core/windowEvents.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { jumpToNextRehearsalMark } from "../../transport/jumps/transportNav.ts";
import { showPopup } from "../../ui/popups.ts";
import { readMidiMap } from "./midiMap.ts";
import { initMidiInput } from "./midiPopup.ts";

vi.mock("../../engine/fireCue.ts", { spy: true });
vi.mock("../../transport/jumps/transportNav.ts", { spy: true });

const drawing = `<rect id="bell" data-velmora="osc(addr:bell)" width="10" height="10" />`;
/** One and the same pedal, as each answer of the browser tells of it. */
const pedals: Partial<MIDIInput>[] = [];
let permit = () => {};
const permission = new Promise<void>((resolve) => {
  permit = resolve;
});
vi.spyOn(navigator, "requestMIDIAccess").mockImplementation(async () => {
  await permission;
  const pedal = { id: "1", name: "Pedal <1>" };
  pedals.push(pedal);
  // The page needs no more of it than this.
  return Object.assign(new EventTarget(), { inputs: new Map([["1", pedal]]) }) as unknown as MIDIAccess;
});
initMidiInput();

beforeEach(async () => {
  localStorage.clear();
  vi.mocked(fireCue).mockReset();
  vi.mocked(jumpToNextRehearsalMark).mockReset();
  await openScore(drawing);
  document.body.insertAdjacentHTML("beforeend", `<div id="midi-popup" class="popup hidden"></div>`);
  showPopup("midi-popup", true);
});

/** Presses a pedal and lets it go. */
function press(num: number, ch: number): void {
  // 127 stands for the foot going down and 0 for its release, so only the first of the two
  // messages is on.
  for (const value of [127, 0])
    announce("velmora:midi-in", { kind: "cc", num, ch, value, on: value > 0, source: "Pedal" });
}

test("a device of this machine is heard once the popup has been opened, and shown", async () => {
  // The popup has been opened before; it is closed and opened again while the browser still asks.
  showPopup("midi-popup", false);
  showPopup("midi-popup", true);
  permit();
  const popup = document.getElementById("midi-popup")!;
  await vi.waitFor(() => expect(popup.querySelector(".live")?.textContent).toBe("Listening: Pedal <1>"));
  const heard = vi.fn();
  addEventListener("velmora:midi-in", heard);
  click("Play / pause", "Learn");
  // The status byte 0xc1 is a program change on the second channel, as channels count from 0 in
  // the byte and from 1 in the text. With program 5 this reads pc5@2.
  const data = new Uint8Array([0xc1, 5]);
  // Every object handed out for the pedal gets the message. A count of one shows that opening the
  // popup twice does not make the pedal heard twice.
  for (const pedal of pedals)
    pedal.onmidimessage?.call(pedal as MIDIInput, new MIDIMessageEvent("midimessage", { data }));
  expect(heard).toHaveBeenCalledTimes(1);
  expect(row("Play / pause").textContent).toContain("pc5@2");
  await runFrame(0);
  expect(popup.textContent).toContain("last: pc5@2 on (Pedal <1>)");
});

const row = (label: string) =>
  [...document.querySelectorAll("#midi-popup tr")].find((candidate) =>
    candidate.textContent.startsWith(label),
  )!;
const click = (label: string, name: string) =>
  [...row(label).querySelectorAll("button")].find((button) => button.textContent === name)!.click();

test("a pedal does what it was taught last, and nothing while it learns", () => {
  click("Previous rehearsal mark", "Learn");
  press(64, 2);
  click("Next rehearsal mark", "Learn");
  expect(row("Next rehearsal mark").textContent).toContain("press the pedal…");
  // Learning uses this press up: it is bound, and no action is looked up for it. The spec cc64@2
  // moves over from the previous mark, whose row goes back to a dash, since a spec holds one
  // binding at a time.
  press(64, 2);
  expect(jumpToNextRehearsalMark).not.toHaveBeenCalled();
  expect(row("Previous rehearsal mark").textContent).toContain("—");
  press(64, 2);
  // Channel 3 has neither a binding of its own nor one for any channel, so only the press on
  // channel 2 jumps.
  press(64, 3);
  expect(jumpToNextRehearsalMark).toHaveBeenCalledTimes(1);
  click("Next rehearsal mark", "×");
  press(64, 2);
  expect(jumpToNextRehearsalMark).toHaveBeenCalledTimes(1);
});

test("closing the popup calls off what was to be learned", () => {
  click("Play / pause", "Learn");
  showPopup("midi-popup", false);
  press(1, 1);
  expect(readMidiMap()).toEqual({});
});

test("a pedal fires the cue of an element, and one of its own channel goes before one of any", () => {
  const taught = { cc64: { action: "cue", arg: "bell" }, "cc64@2": { action: "cue", arg: "osc(addr:two)" } };
  // An unknown action name and a null binding must both be passed over without an error.
  localStorage.setItem("velmoraMidiMap", JSON.stringify({ ...taught, cc1: { action: "gone" }, cc2: null }));
  press(1, 1);
  press(2, 1);
  // Channel 1 has no entry of its own, falls back to cc64 and fires the cue read from the bell.
  // Channel 2 finds cc64@2 first, and as no element has that text for an id, it is fired as a cue
  // itself.
  press(64, 1);
  press(64, 2);
  const bell = document.getElementById("bell");
  expect(vi.mocked(fireCue).mock.calls).toEqual([
    [expect.objectContaining({ type: "cueOsc" }), { element: bell, force: true }],
    ["osc(addr:two)", { force: true }],
  ]);
});
