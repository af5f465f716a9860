import { element } from "../../ui/element.ts";
import { type Step, secondsOf } from "../engine/sequenceRules.ts";
import { easeSelect, smallButton } from "./controls.ts";

export type EditorStep = Required<Step>;

const USUAL = { dur: 1, ease: "easeInOutSine" };

/** The steps of a sequence as they are being put together: each with its time, its ease and its place. */
export function createStepEditor() {
  const list = element("ol", { class: "preset-steps" });
  let steps: EditorStep[] = [];

  function show(next: EditorStep[]): void {
    steps = next;
    list.replaceChildren(...steps.map(makeRow));
    list.hidden = steps.length === 0;
  }

  function change(index: number, part: Partial<EditorStep>): void {
    steps = steps.map((step, at) => (at === index ? { ...step, ...part } : step));
  }

  function move(index: number, by: 1 | -1): void {
    const next = steps.filter((_, at) => at !== index);
    next.splice(index + by, 0, steps[index]!);
    show(next);
  }

  function makeRow({ preset, dur, ease }: EditorStep, index: number): HTMLElement {
    const seconds = element("input", {
      type: "number",
      min: "0",
      step: "0.1",
      value: String(dur),
      "aria-label": `Seconds to ${preset}`,
    });
    seconds.addEventListener("input", () => change(index, { dur: secondsOf(seconds.value) ?? USUAL.dur }));
    const curve = easeSelect(`Ease to ${preset}`, String(ease));
    curve.addEventListener("change", () => change(index, { ease: curve.value }));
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
    addStepToEditor: (preset: string) => show([...steps, { preset, ...USUAL }]),
    setStepsInEditor: (next: readonly Step[]) =>
      show(
        next.map(({ preset, dur, ease }) => ({ preset, dur: dur || USUAL.dur, ease: ease ?? USUAL.ease })),
      ),
    getStepsFromEditor: (): readonly EditorStep[] => steps,
    clearStepEditor: () => show([]),
  };
}
