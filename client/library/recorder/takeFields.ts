/*
 * Builds the form rows for a recording: one group says who plays and where the take is stored, the
 * other how it sounds and how long it may last. Each maker returns the rows to put on the page
 * together with functions that read the controls when they are called, so a caller gets the values
 * of that moment and not those of the start. Rows that matter for one choice alone stay hidden
 * through showWhile, which follows the change events of the select that decides.
 */
import { createCustomSelect } from "../../ui/customSelect.ts";
import { element } from "../../ui/element.ts";
import type { BitDepth } from "./encodeWAV.ts";
import type { RecordingFormat } from "./formats.ts";
import { makeInputButtons } from "./inputButtons.ts";
import { RECORDING_DURATION_OPTIONS, takeLengthMs } from "./takeLength.ts";

/**
 * The select's value for the entry that reveals the name field. It is compared in two places
 * below, and folder() answers the typed name in its stead.
 */
const NEW_FOLDER = "__custom__";
const BIT_DEPTHS: Readonly<Record<string, BitDepth>> = { "16": 16, "24": 24, "32": 32 };

/** Whose take it is, and where it goes. */
export function makeNameFields(folders: readonly string[], author: string, lastFolder: string) {
  const authorField = textInput("Name (optional)");
  authorField.value = author;
  const filename = textInput("recording name");
  // Whoever has the instrument in their hands records first.
  filename.value = suggestName(new Date());
  filename.addEventListener("focus", () => filename.select());
  const choices = folders.map((path) => ({ value: path, text: path }));
  // The last folder is preselected only while it is still in the list, otherwise the first one.
  // With an empty list the new-folder entry is chosen, so its name field shows at once, already
  // filled in.
  const folder = createCustomSelect(
    [...choices, { value: NEW_FOLDER, text: "➕ New..." }],
    folders.includes(lastFolder) ? lastFolder : (folders[0] ?? NEW_FOLDER),
  );
  const newFolder = textInput("my-folder (letters, numbers, hyphens)");
  newFolder.value = "recordings";
  const newFolderRow = createFieldRow("Folder name", newFolder);
  showWhile(newFolderRow, folder.box, () => folder.value === NEW_FOLDER);
  return {
    rows: [
      element(
        "div",
        { class: "take-names" },
        createFieldRow("Your name", authorField),
        createFieldRow("Save to", folder.box),
        createFieldRow("Filename", filename),
      ),
      newFolderRow,
    ],
    filename,
    newFolder,
    // Spaces alone count as no name.
    author: () => authorField.value.trim() || "Anonymous",
    /** Empty for a new folder that has no name yet. */
    folder: () =>
      folder.value === NEW_FOLDER ? newFolder.value.trim().replace(/[^A-Za-z0-9_-]/g, "-") : folder.value,
  };
}

/** Two takes of one day have two names. */
function suggestName(now: Date): string {
  // Local time, padded so that names sort by time within a day: 9:05:07 gives "take 09.05.07".
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()];
  return `take ${time.map((part) => String(part).padStart(2, "0")).join(".")}`;
}

/** How a take is recorded. */
export function makeSoundFields(formats: readonly RecordingFormat[], onInputs: () => void) {
  const length = createCustomSelect(RECORDING_DURATION_OPTIONS, "30");
  const seconds = element("input", {
    type: "number",
    min: "5",
    max: "300",
    placeholder: "5-300 sec",
    value: "45",
  });
  const secondsRow = createFieldRow("Custom (sec)", seconds);
  showWhile(secondsRow, length.box, () => length.value === "custom");

  const choices = formats.map(({ mime, label }) => ({ value: mime, text: label }));
  const format = createCustomSelect(choices, choices[0]?.value ?? "");
  // Expects at least one format: followFormat takes the result apart while the form is still being
  // built.
  const chosenFormat = () => formats.find(({ mime }) => mime === format.value) ?? formats[0]!;
  const bits = createCustomSelect(
    [
      { value: "16", text: "16-bit" },
      { value: "24", text: "24-bit" },
      { value: "32", text: "32-float" },
    ],
    "24",
  );
  const bitsRow = createFieldRow("Bits", bits.box);
  const warning = element("p", { class: "vlm-dialog-hint", role: "status" });
  // Bit depth can be chosen only for formats with their own encoder. For the others the row is
  // inert, but its select keeps its value, so bitDepth() still answers a number.
  const followFormat = () => {
    const { label, ownEncoder, isRare } = chosenFormat();
    bitsRow.toggleAttribute("inert", !ownEncoder);
    warning.hidden = !isRare;
    warning.textContent = `Some phones and tablets can't play ${label}. WAV plays on all devices.`;
  };
  format.box.addEventListener("change", followFormat);
  // Change events come only after a choice, so the first format has to be applied by hand.
  followFormat();

  const inputs = makeInputButtons(onInputs);
  return {
    rows: [
      element(
        "div",
        { class: "take-sound" },
        createFieldRow("Duration", length.box),
        createFieldRow(
          "Format",
          formats.length > 1 ? format.box : element("span", {}, formats[0]?.label ?? ""),
        ),
        bitsRow,
        createFieldRow("Input", inputs.row),
      ),
      warning,
      secondsRow,
    ],
    inputs,
    format: chosenFormat,
    // Select values are strings; the table turns them into the typed number. The fallback equals
    // the depth chosen at the start.
    bitDepth: () => BIT_DEPTHS[bits.value] ?? 24,
    // The field's min and max do not stop anyone from typing 1000; takeLengthMs brings that down
    // to 300 seconds. The answer is null for a take without a limit.
    limitMs: () => takeLengthMs(length.value, seconds.value),
  };
}

/** A control with its name above it. */
export function createFieldRow(name: string, control: HTMLElement): HTMLElement {
  const label = element("span", { class: "vlm-dialog-hint" }, name);
  // A press on a label goes to its first button.
  return control instanceof HTMLInputElement
    ? element("label", { class: "take-field" }, label, control)
    : element("div", { class: "take-field", role: "group", "aria-label": name }, label, control);
}

function textInput(placeholder: string): HTMLInputElement {
  return element("input", { type: "text", placeholder, autocomplete: "off" });
}

/**
 * Tests once right away, so the row starts in the right state, and again at each change of the
 * control.
 */
function showWhile(row: HTMLElement, control: HTMLElement, test: () => boolean): void {
  const follow = () => {
    row.hidden = !test();
  };
  control.addEventListener("change", follow);
  follow();
}
