/*
 * Builds the part of a panel where steps are put together into a named sequence, and where kept
 * sequences are edited, played and deleted. Steps gather in the step editor; saving hands them to
 * `presets` with the loop setting and clears the editor, and editing takes a kept sequence the
 * other way. `passes` carries a loop count through that round trip, as the checkbox can only say
 * yes or no. `refresh` rebuilds both the select of things to add and the list, and `manner`
 * supplies times for steps that have none.
 */
import { askFirst } from "../../ui/askFirst.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { NESTED, readSequence, secondsOf } from "../engine/sequenceRules.ts";
import {
  easeSelect,
  fillList,
  labelled,
  nameRow,
  option,
  required,
  secondsField,
  smallButton,
} from "./controls.ts";
import { deleteSequence, foldPatterns } from "./madePatterns.ts";
import { idIn, type PanelLook } from "./panelLook.ts";
import { createStepEditor } from "./stepEditor.ts";

/** How long what is new shows as new, in ms. */
const STATUS_MS = 2000;

/** Puts presets one after the other, and plays them. */
export function makeSequencesTab(look: PanelLook, { say }: { say: (text: string) => void }) {
  const { presets, signs } = look;
  const editor = createStepEditor();
  const choice = element("select", { id: idIn(look, "add-preset-select"), "aria-label": "Preset to add" });
  const loop = element("input", { id: idIn(look, "seq-loop-editor"), type: "checkbox" });
  const { field: name, row: nameField } = nameRow(
    {
      nameId: idIn(look, "seq-name"),
      buttonId: idIn(look, "seq-create-btn"),
      hint: "Sequence name",
      action: "Save",
    },
    keep,
  );
  const list = element("div", { id: idIn(look, "sequence-list"), class: "preset-list" });
  const dur = secondsField(idIn(look, "seq-dur"), "1");
  const ease = easeSelect("Ease of steps without their own", undefined, idIn(look, "seq-ease"));
  // Made whatever the look, but shown and handed to the player for the prefix "controlxy" alone.
  const speed = secondsField(idIn(look, "seq-speed"), "1");
  const status = element("span", { id: idIn(look, "seq-status"), role: "status" });

  /** Of the sequence that is edited: it may count how often it is played. */
  let passes: boolean | number = false;

  presets.onPlaying((what, name) => {
    status.textContent = {
      sequenceStarted: "Playing: ",
      sequenceComplete: "Complete: ",
      sequenceStopped: "Stopped",
    }[what];
    // Added after the new text has replaced the former one, which would wipe the name out
    // otherwise. A stop shows no name.
    if (what !== "sequenceStopped") status.append(name ?? "");
    status.classList.add("active");
    setTimeout(() => status.classList.remove("active"), STATUS_MS);
  });

  function addStep(): void {
    const preset = required(choice);
    if (preset === null) return;
    editor.addStepToEditor(preset);
    choice.value = "";
  }

  // Without steps nothing is saved, and the name and the loop box stay as they were for another
  // try.
  function keep(sequence: string): void {
    const steps = editor.getStepsFromEditor();
    if (steps.length === 0) {
      say("Add at least one step to the sequence");
      return;
    }
    // A count survives as long as the box stays checked: `passes` 3 gives loop 3. A new sequence
    // has `passes` false, so a checked box gives true. An unchecked box gives false whatever the
    // count was.
    presets.defineSequence(sequence, steps, { loop: loop.checked && (passes || true) });
    name.value = "";
    // `passes` goes back too; otherwise the next new sequence would take over the count of the one
    // edited before.
    loop.checked = passes = false;
    editor.clearStepEditor();
  }

  // Fills the editor from the kept sequence, which is not touched before saving. Saving under
  // another name defines that one, and nothing here deletes the old one.
  function edit(sequence: string): void {
    const kept = readSequence(presets.getSequence(sequence));
    if (!kept) {
      console.warn(`[controlXY UI] Sequence "${sequence}" cannot be edited`);
      return;
    }
    editor.setStepsInEditor(kept.steps);
    name.value = sequence;
    passes = kept.loop;
    loop.checked = passes !== false;
    name.scrollIntoView({ block: "nearest" });
  }

  /** What plays has these times and eases where its steps say none. */
  const manner = () => ({
    dur: secondsOf(dur.value) || 1,
    ease: ease.value,
    ...(look.prefix === "controlxy" && { speed: secondsOf(speed.value) || 1 }),
  });

  function makeEntry(sequence: string): HTMLElement {
    // A sequence that cannot be read is listed with no steps, so its delete button is still there.
    const { steps = [], loop = false } = readSequence(presets.getSequence(sequence)) ?? {};
    const marks = [
      loop && signs.loop,
      steps.some(({ preset }) => preset.startsWith(NESTED)) && signs.nested,
      steps.some(({ dur }) => dur !== undefined) && signs.timed,
    ];
    return element(
      "div",
      { class: "controlxy-preset-item", "data-sequence": sequence },
      element(
        "span",
        { class: "controlxy-preset-name", title: sequence },
        `${sequence}${marks.filter(Boolean).join("")} `,
        element("small", {}, `(${steps.length})`),
      ),
      element(
        "span",
        { class: "controlxy-preset-actions" },
        smallButton(signs.edit, "Edit sequence", () => edit(sequence), "controlxy-edit-seq-btn"),
        smallButton(
          "▶",
          "Play sequence",
          () => presets.playSequence(sequence, manner()),
          "controlxy-play-seq-btn",
        ),
        smallButton(signs.remove, "Delete sequence", () => remove(sequence), "controlxy-delete-seq-btn"),
      ),
    );
  }

  function remove(sequence: string): void {
    askFirst(`Delete sequence "${sequence}"?`, {
      Cancel() {},
      Delete: () => deleteSequence(presets, sequence),
    });
  }

  return {
    manner,
    content: [
      element(
        "div",
        { class: "preset-row" },
        choice,
        button("Add", addStep, { id: idIn(look, "add-step-btn") }),
      ),
      editor.list,
      nameField,
      element("label", { class: "preset-check" }, loop, "Loop"),
      list,
      element(
        "div",
        { class: "preset-row" },
        labelled("Seconds a step", dur),
        labelled("Ease", ease),
        ...(look.prefix === "controlxy" ? [labelled("Speed", speed)] : []),
      ),
      element(
        "div",
        { class: "preset-row preset-playing" },
        button("Stop", () => presets.stopSequence(), { id: idIn(look, "seq-stop") }),
        status,
      ),
    ],
    refresh(): void {
      // Replacing the options loses the choice, so it is remembered and set again at the end. If
      // its option is gone, the select is left with nothing chosen.
      const chosen = choice.value;
      // Gives a list of one group or of none, so that spreading it adds no empty heading to the
      // select.
      const group = (label: string, values: readonly string[]) =>
        values.length > 0
          ? [element("optgroup", { label }, ...values.map((value) => option(value, value)))]
          : [];
      const sequences = presets.listSequences();
      const { others, patterns } = foldPatterns(presets);
      choice.replaceChildren(
        option("", "Select preset..."),
        ...group("Presets", others),
        ...group(
          "Sequences (nested)",
          sequences.map((one) => `${NESTED}${one}`),
        ),
        ...patterns.flatMap(([pattern, steps]) => group(pattern, steps)),
      );
      choice.value = chosen;
      fillList(list, sequences, "No sequences defined", makeEntry);
    },
  };
}
