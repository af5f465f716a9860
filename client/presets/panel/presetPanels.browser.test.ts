/*
 * Drives both preset panels through their real elements in a browser and checks what ends up kept,
 * shown and played. Importing the two panel modules builds the panels once, so they are shared by
 * the tests. Before each test the pads, a group of faders, the scope and the items are set up
 * anew. Helpers find elements, fill fields, answer the question dialog and hand files to an input.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { presets as scopes } from "../../state/presetScope.ts";
import { padPresets } from "../controlXYPresets.ts";
import { takeInHand } from "../hands.ts";
import { getByKind, listByKind, saveByKind } from "../items/itemEdits.ts";
import { openItemsForTests } from "../items/openItemsForTests.ts";
import { addPadsForTests, type PadPlaces } from "../padsForTests.ts";
import { faderGroups } from "../pathFaders.ts";
import { panel as padPanel } from "./controlXYPresetUI.ts";
import { panel as faderPanel } from "./o2pPresetUI.ts";

/**
 * The same object that the test pad writes to, so a test can read where handles went, or move them
 * by assigning.
 */
let places: PadPlaces;

beforeEach(async () => {
  places = addPadsForTests("pad");
  faderGroups["mix"] = {
    groupId: "mix",
    faders: {},
    captureState: () => ({ low: { t: 0.5 } }),
    applyPositions: () => {},
  };
  scopes.presetScope = "user";
  await openItemsForTests();
  // Saved after the items are opened. One bank of two empty slots is what the slot choices in the
  // first test come from.
  saveByKind("launcher", "pad", { banks: [{ slots: [null, null] }] });
  padPanel.open();
  faderPanel.close();
});

/**
 * The "!" is for the types alone: at run time a missing element still gives null, which choose()
 * relies on while it waits.
 */
const find = <Kind extends HTMLElement = HTMLButtonElement>(selector: string) =>
  document.querySelector<Kind>(selector)!;
/**
 * Gives an empty list when nothing matches, so it can be compared at once without a null check.
 */
const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);

function fill(id: string, value: string): HTMLInputElement {
  const field = find<HTMLInputElement>(`#${id}`);
  // Setting a value from code fires no event, so the change is sent by hand for those who listen.
  field.value = value;
  field.dispatchEvent(new Event("change"));
  return field;
}

/**
 * Finds the button by its whole text, so the labels here must match those of the dialog exactly.
 */
function answer(label: string): void {
  const buttons = document.querySelectorAll<HTMLButtonElement>("#velmora-question button");
  [...buttons].find(({ textContent }) => textContent === label)!.click();
}

async function choose(input: string, ...items: object[]): Promise<void> {
  // A DataTransfer is the way to build the FileList that a file input takes.
  const files = new DataTransfer();
  files.items.add(new File([JSON.stringify({ items })], "presets.json"));
  const field = find<HTMLInputElement>(input);
  field.files = files.files;
  field.dispatchEvent(new Event("change"));
  // The file is read asynchronously, so the question comes a little later; without this wait the
  // answer would find no button.
  await vi.waitFor(() => expect(find("#velmora-question")).not.toBeNull());
}

test("a preset is kept, put under a button of the launcher, recalled and deleted", async () => {
  expect(texts("#controlxy-preset-list")).toEqual(["No presets saved"]);
  // A single space is trimmed to nothing, so the field is marked and no preset is kept.
  const name = fill("controlxy-save-name", " ");
  find("#controlxy-save-btn").click();
  expect(name.classList).toContain("controlxy-input-error");
  // The name looks like markup and must come back as plain text. Enter takes the place of the
  // button here.
  fill("controlxy-save-name", "<b>calm</b>").dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  await vi.waitFor(() => expect(texts(".controlxy-preset-name")).toEqual(["<b>calm</b>"]));

  const slot = find<HTMLSelectElement>(".controlxy-preset-slot-select");
  expect([...slot.options].map(({ text }) => text)).toEqual(["No slot", "pad B1-1", "pad B1-2"]);
  // Pad, bank and slot, both counted from 0: the second slot of the first bank, which the badge
  // shows as B1-2.
  slot.value = "pad:0:1";
  slot.dispatchEvent(new Event("change"));
  await vi.waitFor(() => expect(texts(".controlxy-preset-slot-badge")).toEqual(["B1-2"]));

  // Moves handle a away from 0, 0, where it was when the preset was saved, so that the recall has
  // something to undo.
  places["pad"] = { a: { x: 1, y: 1 } };
  // With the time left empty the handle is expected in its place right after the click.
  fill("controlxy-recall-dur", "");
  find(".controlxy-recall-btn").click();
  expect(places["pad"]["a"]).toEqual({ x: 0, y: 0 });

  // Cancelling must leave the preset alone; after Delete, the slot that held it is null again.
  find(".controlxy-delete-btn").click();
  answer("Cancel");
  expect(padPresets.list()).toHaveLength(1);
  find(".controlxy-delete-btn").click();
  answer("Delete");
  expect(padPresets.list()).toEqual([]);
  expect(getByKind("launcher", "pad")?.data).toMatchObject({ banks: [{ slots: [null, null] }] });
});

test("a sequence is edited step by step, and keeps how often it is played", async () => {
  for (const name of ["calm", "storm"]) padPresets.save(name);
  // One step has a time and one has none, and the sequence loops, so its entry shows both signs.
  padPresets.defineSequence("swell", ["calm", { preset: "storm", dur: 3 }], { loop: 2 });
  await vi.waitFor(() => expect(texts("[data-sequence] .controlxy-preset-name")).toEqual(["swell ↻ ⏱ (2)"]));
  // The steps go from calm, storm to storm, calm by "Later" on the first one. Adding calm makes
  // storm, calm, calm, and removing the first leaves calm twice. The loop of 2 must survive the
  // saving.
  find(".controlxy-edit-seq-btn").click();
  find('#controlxy-preset-panel [title="Later"]').click();
  fill("controlxy-add-preset-select", "calm");
  find("#controlxy-add-step-btn").click();
  find('#controlxy-preset-panel [title="Remove step"]').click();
  find("#controlxy-seq-create-btn").click();
  expect(padPresets.getSequence("swell")).toEqual({
    steps: [{ preset: "calm" }, { preset: "calm" }],
    loop: 2,
  });
  // Steps without a time take that of whoever plays them.
  padPresets.playSequence("swell", { dur: 3 });
  expect(padPresets.getActiveSequence()?.steps.map(({ dur }) => dur)).toEqual([3, 3]);
  // Stops the playing so that it does not run on into the next test.
  padPresets.stopSequence();
});

test("a pattern is made for the handle touched last, plays at once, and goes with all its presets", async () => {
  const fields = ["uid", "handle"].map((id) => find<HTMLInputElement>(`#controlxy-gen-${id}`));
  // The pad "sea" is not registered: the fields take what the touch says without looking it up.
  // The function it returns is called at once.
  takeInHand({ kind: "xy", uid: "sea", handleId: "boat" })!();
  expect(fields.map(({ value }) => value)).toEqual(["sea", "boat"]);
  find("#controlxy-gen-btn").click();
  expect(texts("#controlxy-gen-info")).toEqual(["⚠️ Please enter a pattern name"]);
  // The type has to be chosen before the steps are filled in, because its change event rebuilds
  // the fields with their usual values.
  fill("controlxy-gen-type", "circle");
  for (const [id, value] of Object.entries({ name: "round", uid: "pad", handle: "a" }))
    fill(`controlxy-gen-${id}`, value);
  fill("gen-steps", "8");
  find("#controlxy-gen-btn").click();
  expect(texts("#controlxy-gen-info")).toEqual(["✓ Generated 8 presets, playing now!"]);
  expect(padPresets.getActiveSequence()?.name).toBe("round");
  padPresets.stopSequence();
  // It was played in a loop, but the kept sequence must not have taken that over.
  expect(padPresets.getSequence("round")).toMatchObject({ loop: false });

  padPresets.save("calm");
  // Makes round_3 a step of a second sequence, which has to protect it when the pattern is
  // deleted.
  padPresets.defineSequence("both", ["round_3", "calm"]);
  // Two entries are left in the list: the pattern, with its eight presets folded into one, and
  // calm.
  await vi.waitFor(() => expect(texts("#controlxy-preset-list > *")).toHaveLength(2));
  expect(texts("#controlxy-preset-list [data-preset] .controlxy-preset-name")).toEqual(["calm"]);
  find('[data-pattern="round"] button').click();
  answer("Delete");
  // Another sequence plays that one.
  expect([padPresets.list(), padPresets.listSequences()]).toEqual([["round_3", "calm"], ["both"]]);
});

test("the panel of faders keeps for the performer or for all, and takes in what is new of a file", async () => {
  faderPanel.open();
  expect(document.body.classList).toContain("o2p-panel-open");
  // The scope was set to "user" before the test, which the words for an empty list reflect.
  expect(texts("#o2p-preset-list")).toEqual(["No user presets saved"]);
  fill("o2p-save-name", "calm");
  find("#o2p-save-btn").click();
  await vi.waitFor(() => expect(find("#o2p-preset-list .user-local").dataset.preset).toBe("calm"));
  // From here on new items go to the composition, while calm stays the performer's own.
  find('[data-scope="composition"]').click();
  expect(find('[data-scope="composition"]').classList).toContain("active");
  saveByKind("o2pPreset", "storm", { mix: {} });

  // One item whose name is taken, one that is new, and one of a kind that this panel passes over.
  const given = [
    { kind: "o2pPreset", name: "storm", data: "theirs" },
    { kind: "o2pPreset", name: "swell", data: {} },
    { kind: "preset", name: "of pads", data: {} },
  ];
  await choose("#o2p-import-file", ...given);
  answer("Merge");
  // Merging adds swell, keeps the storm that was there with its data, and leaves the pad preset
  // out.
  expect(listByKind("o2pPreset")).toEqual(["storm", "swell", "calm"]);
  expect(getByKind("o2pPreset", "storm")?.data).toEqual({ mix: {} });
  // Offers just storm this time. Replacing removes storm and swell from the composition and takes
  // storm from the file, so its data becomes "theirs"; calm is the performer's own and stays.
  await choose("#o2p-import-file", ...given.slice(0, 1));
  answer("Replace all o2p data");
  expect(listByKind("o2pPreset")).toEqual(["storm", "calm"]);
  expect(getByKind("o2pPreset", "storm")?.data).toBe("theirs");
  // Closing has to take the class off the body again.
  faderPanel.close();
  expect(document.body.classList).not.toContain("o2p-panel-open");
});
