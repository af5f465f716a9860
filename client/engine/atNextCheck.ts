import { cueState } from "../state/cueState.ts";
import { onCueCheck } from "./checkCueTriggers.ts";
import { refreshPlaces } from "./cuePlaces.ts";

const due = new Set<() => void>();

/** Runs the task once, however often it is asked for, when the score is next looked at: each cue has its place by then. */
export function atNextCheck(task: () => void): void {
  due.add(task);
}

onCueCheck(() => {
  if (due.size === 0) return;
  const tasks = [...due];
  due.clear();
  refreshPlaces(cueState.cues);
  for (const task of tasks) task();
});
