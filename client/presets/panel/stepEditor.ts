/*
 * Keeps the steps of one sequence as an array and shows them as rows to reorder, retime or remove.
 * Adding, moving, removing and replacing go through `show`, which swaps the array and builds the
 * rows anew. Typing a time or choosing an ease goes through `change`, which replaces the array
 * alone.
 */
import { element } from "../../ui/element.ts";
import { type Step, secondsOf } from "../engine/sequenceRules.ts";
import { easeSelect, option, smallButton } from "./controls.ts";

/** Of a step without a time or an ease of its own: whoever plays the sequence says them. */
const USUAL = "usual";

/** The steps of a sequence as they are being put together: each with its place, and its time and ease if it has any. */
export function createStepEditor() {
  const list = element("ol", { class: "preset-steps" });
  let steps: Step[] = [];

  function show(next: Step[]): void {
    // Set before the rows are made, because `makeRow` compares its index with the new length to
    // disable "Later" in the last row.
    steps = next;
    list.replaceChildren(...steps.map(makeRow));
    list.hidden = steps.length === 0;
  }

  // Does not rebuild the rows, as that would take the focus out of the field while somebody types.
  // The rows' indexes stay right, since no step changes place.
  function change(index: number, part: Partial<Step>): void {
    steps = steps.map((step, at) => (at === index ? { ...step, ...part } : step));
  }

  function move(index: number, by: 1 | -1): void {
    const next = steps.filter((_, at) => at !== index);
    // With steps a, b, c, moving index 0 by 1 leaves b, c and inserts a at 1, which gives b, a, c.
    next.splice(index + by, 0, steps[index]!);
    show(next);
  }

  function makeRow({ preset, dur, ease }: Step, index: number): HTMLElement {
    const seconds = element("input", {
      type: "number",
      min: "0",
      step: "0.1",
      value: String(dur ?? ""),
      placeholder: USUAL,
      "aria-label": `Seconds to ${preset}`,
    });
    seconds.addEventListener("input", () => change(index, { dur: secondsOf(seconds.value) }));
    const curve = easeSelect(`Ease to ${preset}`, String(ease ?? USUAL));
    // Lets a step give up its own ease again: choosing this puts undefined back.
    if (ease !== undefined) curve.append(option(USUAL, USUAL));
    curve.addEventListener("change", () =>
      change(index, { ease: curve.value === USUAL ? undefined : curve.value }),
    );
    const earlier = smallButton("↑", "Earlier", () => move(index, -1));
    const later = smallButton("↓", "Later", () => move(index, 1));
    earlier.disabled = index === 0;
    later.disabled = index === steps.length - 1;
    return element(
      "li",
      { class: "preset-step" },
      element("span", { class: "controlxy-preset-name", title: preset }, preset),
      earlier,
      later,
      smallButton("✕", "Remove step", () => show(steps.filter((_, at) => at !== index))),
      seconds,
      curve,
    );
  }

  show([]);
  return {
    list,
    addStepToEditor: (preset: string) => show([...steps, { preset }]),
    setStepsInEditor: (next: readonly Step[]) => show([...next]),
    getStepsFromEditor: (): readonly Step[] => steps,
    clearStepEditor: () => show([]),
  };
}
