/*
 * Makes the tab that generates a pattern of presets for one handle and plays it at once. The
 * PATTERNS table drives it: the chosen entry decides which number fields are shown, and the same
 * entry is used to read them back. The pad and handle can be typed, picked from the lists, or
 * filled in by touching a handle. Running goes in a fixed order: generate the presets, define a
 * sequence of them, then play it.
 */
import { reasonOf } from "../../core/askServer.ts";
import { button, messageLine } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { generate, padPresets } from "../controlXYPresets.ts";
import type { PatternName } from "../generatePresets.ts";
import { onTouched } from "../hands.ts";
import type { PatternOptions } from "../patterns.ts";
import { xyPads } from "../xyPads.ts";
import { labelled, option } from "./controls.ts";

interface PatternField {
  readonly label: string;
  readonly id: string;
  /**
   * The option that the number is handed to generate() as. It can differ from the id:
   * "outerRadius" fills radius, and "margin" fills padding.
   */
  readonly option: keyof PatternOptions;
  /** Its usual value, the least, the most, and from one to the next. */
  readonly numbers: readonly [usual: number, min: number, max: number, step: number] | null;
}

const field = (
  label: string,
  id: string,
  option: keyof PatternOptions,
  ...numbers: number[]
): PatternField => {
  const [usual, min, max, step] = numbers;
  // Compared with undefined and not by truth, because 0 is a proper value, as in the phase with
  // its usual value and least both 0. With fewer than four numbers the field has no range.
  const isWhole = usual !== undefined && min !== undefined && max !== undefined && step !== undefined;
  return { label, id, option, numbers: isWhole ? [usual, min, max, step] : null };
};

/**
 * The keys are the values of the select, while each name is what generate() is called with.
 */
const PATTERNS: Readonly<
  Record<string, { name: PatternName; label: string; fields: readonly PatternField[] }>
> = {
  lissajous: {
    name: "Lissajous",
    label: "Lissajous",
    fields: [
      field("X Cycles", "xCycles", "freqX", 3, 1, 20, 1),
      field("Y Cycles", "yCycles", "freqY", 2, 1, 20, 1),
      field("Steps", "steps", "steps", 60, 10, 200, 10),
      field("Amplitude", "amplitude", "radius", 0.4, 0.1, 0.5, 0.05),
      field("Phase", "phase", "phaseX", 0, 0, 6.28, 0.1),
    ],
  },
  circle: {
    name: "Circle",
    label: "Circle",
    fields: [
      field("Radius", "radius", "radius", 0.4, 0.1, 0.5, 0.05),
      field("Steps", "steps", "steps", 32, 8, 100, 4),
      field("Start Angle", "startAngle", "startAngle", 0, 0, 6.28, 0.1),
    ],
  },
  spiral: {
    name: "Spiral",
    label: "Spiral",
    fields: [
      field("Inner Radius", "innerRadius", "innerRadius", 0.1, 0, 0.4, 0.05),
      field("Outer Radius", "outerRadius", "radius", 0.45, 0.1, 0.5, 0.05),
      field("Turns", "turns", "turns", 3, 1, 10, 0.5),
      field("Steps", "steps", "steps", 100, 20, 300, 10),
    ],
  },
  grid: {
    name: "Grid",
    label: "Grid",
    fields: [
      field("Rows", "rows", "rows", 4, 2, 10, 1),
      field("Columns", "cols", "cols", 4, 2, 10, 1),
      field("Margin", "margin", "padding", 0.1, 0, 0.3, 0.05),
    ],
  },
  randomWalk: {
    name: "RandomWalk",
    label: "Random walk",
    fields: [
      field("Steps", "steps", "steps", 50, 10, 200, 10),
      field("Step Size", "stepSize", "stepSize", 0.1, 0.01, 0.3, 0.01),
      field("Seed (optional)", "seed", "seed"),
    ],
  },
};

/** Leads a handle along a pattern. `manner` is how sequences are played. */
export function makePatternsTab({ manner }: { manner: () => { dur: number; ease: string } }) {
  // Its options come from the keys of PATTERNS, which is what lets pattern() rely on finding an
  // entry.
  const type = element(
    "select",
    { id: "controlxy-gen-type", "aria-label": "Pattern" },
    ...Object.entries(PATTERNS).map(([value, { label }]) => option(value, label)),
  );
  const options = element("div", { id: "controlxy-gen-options", class: "preset-fields" });
  const text = (id: string, list?: HTMLDataListElement) =>
    element("input", { id: `controlxy-gen-${id}`, type: "text", autocomplete: "off", list: list?.id });
  // They can be chosen, and typed for a pad that is yet to come.
  const pads = element("datalist", { id: "controlxy-gen-pads" });
  // A datalist works through its id, so it has to be in the document with the inputs; both lists
  // are part of the tab's content.
  const handles = element("datalist", { id: "controlxy-gen-handles" });
  const [name, uid, handle] = [text("name"), text("uid", pads), text("handle", handles)];
  const { line, say } = messageLine("controlxy-gen-info");

  const pattern = () => PATTERNS[type.value]!;
  // These ids start with "gen-", without the prefix of the panel, and are sought among the options
  // shown now.
  const inputOf = ({ id }: PatternField) => options.querySelector<HTMLInputElement>(`#gen-${id}`);

  // Builds the fields anew for the chosen pattern. Values typed for the one before are lost, even
  // where both have a field of the same id, such as steps.
  function showOptions(): void {
    options.replaceChildren(
      ...pattern().fields.map(({ label, id, numbers }) => {
        // Without numbers all four are undefined, and the field starts empty with "Random" as its
        // hint.
        const [value, min, max, step] = numbers?.map(String) ?? [];
        const placeholder = numbers ? undefined : "Random";
        return labelled(
          label,
          element("input", { id: `gen-${id}`, type: "number", value, min, max, step, placeholder }),
        );
      }),
    );
  }

  // Runs when either field gets the focus, so pads added since then are offered too. The handles
  // are those of the pad named at that moment; an unknown name offers none.
  function offerNames(): void {
    const pad = xyPads[uid.value.trim()];
    pads.replaceChildren(...Object.keys(xyPads).map((id) => option(id, id)));
    handles.replaceChildren(...(pad?.handles ?? []).map((id) => option(id, id)));
  }

  function fillIn(pad: string, handleId: string): void {
    uid.value = pad;
    handle.value = handleId;
  }

  function readOptions(): PatternOptions {
    const values = pattern().fields.flatMap((one) => {
      // An empty number field gives NaN and is left out, so generate() is not handed a value for
      // it. A circle with 8 steps and the rest untouched gives { radius: 0.4, startAngle: 0,
      // steps: 8 }.
      const value = inputOf(one)?.valueAsNumber ?? Number.NaN;
      return Number.isNaN(value) ? [] : [[one.option, value]];
    });
    return Object.fromEntries(values);
  }

  function run(): void {
    const title = name.value.trim();
    const [pad, handleId] = [uid.value.trim(), handle.value.trim()];
    // The name is asked for first; the pad and handle are mentioned once there is a name.
    if (!title || !pad || !handleId) {
      say(`⚠️ Please ${title ? "specify pad UID and handle ID" : "enter a pattern name"}`, "bad");
      return;
    }
    try {
      const steps = generate(pattern().name, title, { uid: pad, handleId, ...readOptions() });
      // The sequence takes the title of the pattern and has to be defined before it can be played
      // by that name.
      padPresets.defineSequence(title, steps);
      // Looping is asked for this playing and is not written into the sequence, which keeps its
      // own setting. The time and curve come from manner() at the moment of the click.
      padPresets.playSequence(title, { ...manner(), loop: true });
      say(`✓ Generated ${steps.length} presets, playing now!`, "good");
    } catch (error) {
      // Whatever throws in generating, defining or playing ends up in the message line, and the
      // whole error in the console.
      say(`❌ Error: ${reasonOf(error)}`, "bad");
      console.error("[controlXY] Generation error:", error);
    }
  }

  type.addEventListener("change", showOptions);
  for (const field of [uid, handle]) field.addEventListener("focus", offerNames);
  // A touch overwrites what the two fields hold, unlike refresh(). Things of other kinds, and
  // touches without a handle, are ignored.
  onTouched(({ kind, uid, handleId }) => {
    if (kind === "xy" && handleId) fillIn(uid, handleId);
  });
  // No change event comes for the pattern selected at the start, so its fields are built here.
  showOptions();
  return {
    /** Fills in the first handle there is, before anybody has touched one. */
    refresh(): void {
      const [pad] = Object.values(xyPads);
      const [first] = pad?.handles ?? [];
      // Both fields must be empty, so that a half-typed choice is not overwritten.
      if (pad && first && !uid.value && !handle.value) fillIn(pad.uid, first);
    },
    content: [
      labelled("Pattern", type),
      options,
      element(
        "div",
        { class: "preset-fields" },
        labelled("Name", name),
        labelled("Pad UID", uid),
        labelled("Handle ID", handle),
      ),
      pads,
      handles,
      button("Generate", run, { id: "controlxy-gen-btn", class: "button button--primary" }),
      line,
    ],
  };
}
