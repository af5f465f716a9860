/*
 * Opens the real editor in a browser and works it as a performer would, through clicks and input
 * events. What is saved lands in a mock instead of the score. Several tests feed a saved trigger
 * into a second editor, to see that storing and showing agree. The helpers look inside the panel
 * opened last, so each call of open moves them to the new one.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { identity } from "../../../state/identity.ts";
import type { Synth, TriggerConfig } from "../../triggers/triggerConfig.ts";
import type { WrittenObject } from "./objectForm.ts";
import { openObjectEditor } from "./openObjectEditor.ts";

const save = vi.fn<(written: WrittenObject) => void>();
/**
 * The last call must exist: before the first save this throws.
 */
const saved = () => save.mock.lastCall![0];
let panel: HTMLElement;

// Clearing the mock lets a test count its own saves from zero. One name is connected and saved,
// the other only saved, so both kinds of player can be picked.
beforeEach(() => {
  save.mockClear();
  Object.assign(identity, {
    clients: [{ name: "ana", color: "#ff0000" }],
    savedClientNames: ["ana", "Stage Left"],
  });
});

function open(trigger: TriggerConfig | null = null): void {
  panel = openObjectEditor({
    id: "aud_1",
    place: { x: 0, y: 0 },
    save,
    remove() {},
    close() {},
    draft: { scope: "local", playbackClients: [], waveform: {}, trigger },
  }).panel;
}

const find = (selector: string) => panel.querySelector<HTMLInputElement>(selector)!;
const button = (text: string) =>
  [...panel.querySelectorAll("button")].find((each) => each.textContent === text)!;
const press = (...texts: string[]) => {
  for (const text of texts) button(text).click();
};
/**
 * Setting a value by script fires no event. The event must bubble, because the form listens on its
 * body and not on each field.
 */
function write(selector: string, value: string): void {
  find(selector).value = value;
  find(selector).dispatchEvent(new Event("input", { bubbles: true }));
}
const SOURCE = '[placeholder="audio/my-sound.wav"]';
const TEXT = ".cue-text";
const text = () => [find(TEXT).value, find(".cue-text-badge").textContent];

test("a new sound needs a file, and says so", () => {
  open();
  press("Save");
  // No save and a panel still in the page: a refused save must not lose what was entered.
  expect([save.mock.calls.length, panel.isConnected]).toEqual([0, true]);
  expect(find("#audio-object-message").textContent).toContain("sound");
  write(SOURCE, "kick");
  // The text follows the field at once, before anything is saved, and the badge says that the form
  // made it.
  expect(text()).toEqual([
    'audio(src:kick, toggle:true, audioObjectType:"audio", uid:trigger-aud_1)',
    "auto",
  ]);
  press("Save");
  expect(saved()).toMatchObject({
    waveform: { displayMode: "waveform-line", height: 120 },
    trigger: { source: { path: "kick" }, playheadTrigger: true, dslOverride: null },
  });
});

// The name and the added value leave the text alone. The gain replaces it with one made from the
// form, so src:mine gives way to src:kick.
test("a cue written by hand lasts until a control is touched that makes it", () => {
  open({ type: "audio", source: { path: "kick" }, dslOverride: "audio(src:mine)" });
  press("+ Add Value");
  write('[placeholder="Display name"]', "Kick");
  expect(text()).toEqual(["audio(src:mine)", "edited"]);
  press("Save");
  // Saving adds the uid of the object to a text that lacks one.
  expect(saved().trigger.dslOverride).toBe("audio(src:mine, uid:trigger-aud_1)");
  open({ type: "audio", source: { path: "kick" }, dslOverride: "audio(src:mine)" });
  write("#aud-gain", "1.5");
  expect(text()).toEqual([expect.stringContaining("src:kick, amp:1.5"), "auto"]);
});

test("a text can be all there is, and those who are chosen play it", () => {
  open();
  find("#dsl-only-mode").click();
  expect([find("#aud-gain").disabled, find(SOURCE).disabled]).toEqual([true, true]);
  // The bracket is left open on purpose: such a text must not be saved.
  write(TEXT, "synth(freq:A4");
  press("Save");
  expect(save).not.toHaveBeenCalled();
  write(TEXT, "synth(freq:A4)");
  find(".vlm-client-multiselect-display").click();
  // The button's text runs the name and its mark "saved" together, hence "Stage Leftsaved".
  press("Stage Leftsaved", "ana");
  press("Save");
  expect(saved()).toMatchObject({
    playbackClients: ["Stage Left", "ana"],
    trigger: {
      dslOnlyMode: true,
      dslOverride: 'synth(freq:A4, playback:["Stage Left", ana], uid:trigger-synth-aud_1)',
    },
  });
  // Reopened from what was saved, the form must start with its controls switched off, without a
  // click on the switch.
  open(saved().trigger);
  expect([text()[1], find("#aud-gain").disabled]).toEqual(["DSL only", true]);
  find("#dsl-only-mode").click();
  // Leaving the mode drops the text. The form has no source to make a new one from, so it stays
  // empty.
  expect([text(), find("#aud-gain").disabled]).toEqual([["", "auto"], false]);
});

test("nobody and everybody take the place of those who were chosen", () => {
  open({ type: "synth" });
  // Picks, saves, and opens a fresh editor with its list unfolded, ready for the next round.
  const chosen = (...names: string[]) => {
    press(...names);
    press("Save");
    const { playbackClients } = saved();
    open({ type: "synth" });
    find(".vlm-client-multiselect-display").click();
    return playbackClients;
  };
  // The first round needs its list unfolded here; later ones find it done by the helper.
  find(".vlm-client-multiselect-display").click();
  expect(chosen("ana", "Mute (nowhere)")).toEqual(["__muted__"]);
  expect(chosen("Mute (nowhere)", "ana")).toEqual(["ana"]);
  // Everybody is stored as an empty list, not as a list of all names.
  expect(chosen("ana", "All clients")).toEqual([]);
});

test("what an object plays shows as it was stored, and is stored as it shows", () => {
  const synth: Synth = {
    freq: { type: "pattern", name: "Pxrand", values: ["A4", "Prand(C5, E5)"] },
    wave: "square",
    amp: 0.2,
    dur: 2,
    env: { a: 0.5, d: 0, s: 1, r: 2 },
    filter: { type: "notch", freq: 800, q: 2 },
  };
  open({ type: "synth", synth, playheadTrigger: true });
  press("Save");
  expect(saved().trigger).toMatchObject({ source: null, synth, playheadTrigger: true });
  open({ type: "audioImpulse", source: { path: "rain" }, impulse: { rate: 12, pitchRandom: 0.3, poly: 3 } });
  press("Save");
  // A pitchRandom of 0.3 becomes a range around 1: 1 - 0.3 = 0.7 to 1 + 0.3 = 1.3. It is expected
  // in both the playback and the impulse.
  const range = { pitchMode: "range", pitchMin: 0.7, pitchMax: 1.3, poly: 3 };
  expect(saved().trigger).toMatchObject({ playback: range, impulse: { ...range, rate: 12 } });
  expect(saved().trigger.playback).not.toHaveProperty("pitchRandom");
});

test("a new sound asks for a file first, and brings no keyboard over the score", () => {
  open();
  expect(document.activeElement).toBe(button("📂 Choose"));
  // The tabs lie in a folded section, while the source field stands above it.
  expect([find(SOURCE), find(".vlm-dialog-tab")].map((each) => each.checkVisibility())).toEqual([
    true,
    false,
  ]);
});

test("only the tabs of its type show", () => {
  open({ type: "audioImpulse", source: { path: "rain" } });
  const tabs = () =>
    [...panel.querySelectorAll<HTMLElement>(".vlm-dialog-tab")]
      .filter((tab) => !tab.hidden)
      .map((tab) => tab.textContent);
  expect(tabs()).toEqual(["Source", "Playback", "Impulse", "Effects"]);
  // The Impulse tab is open when the type changes to one without it, so the editor must fall back
  // to a tab that still shows.
  press("Impulse", "Audio Impulse (rapid fire)", "Synth (oscillator)");
  expect(tabs()).toEqual(["Source", "Synth", "Effects"]);
  expect(panel.querySelector(".vlm-dialog-tab.active")!.textContent).toBe("Source");
  expect(find(SOURCE).checkVisibility()).toBe(false);
});
