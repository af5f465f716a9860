import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { padPresets } from "../../state/padPresets.ts";

/** What `action:` can ask of the kept positions of control pads. */
const ACTIONS: Readonly<Record<string, (args: ParamsOf<"cueUi">) => void>> = {
  controlXYSave: ({ preset, uid }) => padPresets()?.save(preset, uid),
  controlXYRecall: ({ preset, dur, ease }) => padPresets()?.recall(preset, written({ dur, ease })),
  controlXYDefineSequence: defineSequence,
  controlXYSequence: ({ seq, sequence, dur, ease, loop }) =>
    padPresets()?.playSequence(seq ?? sequence, written({ dur, ease, loop })),
  controlXYSequenceStop: () => padPresets()?.stopSequence(),
};

/** Answers false for an action that is none of these. */
export function handleUIAction(action: unknown, args: ParamsOf<"cueUi">): boolean {
  const act = Object.hasOwn(ACTIONS, String(action)) ? ACTIONS[String(action)] : undefined;
  act?.(args);
  return act !== undefined;
}

function defineSequence({ name, seq, sequence, steps }: ParamsOf<"cueUi">): void {
  const sequenceName = name ?? seq ?? sequence;
  if (!sequenceName) {
    console.warn("[ui] controlXYDefineSequence: name required");
    return;
  }
  const list = readSteps(steps);
  if (!list) {
    console.warn("[ui] controlXYDefineSequence: steps required (comma-separated string or array)");
  } else if (list.length === 0) {
    console.warn("[ui] controlXYDefineSequence: empty steps");
  } else {
    padPresets()?.defineSequence(String(sequenceName), list);
    console.log(`[ui] sequence "${sequenceName}" has ${list.length} steps`);
  }
}

function readSteps(steps: CueValue | undefined): readonly CueValue[] | null {
  if (Array.isArray(steps)) return steps;
  if (typeof steps !== "string") return null;
  return steps
    .split(",")
    .map((step) => step.trim())
    .filter((step) => step !== "");
}

/** The options that the cue names; for all others, the presets choose. */
function written(options: Readonly<Record<string, CueValue | undefined>>): Record<string, CueValue> {
  const entries = Object.entries(options).filter(([, value]) => value !== undefined);
  return Object.fromEntries(entries) as Record<string, CueValue>;
}
