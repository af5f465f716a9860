import { type MovingArgs, readCommonArguments } from "../../animation/animCfg.ts";
import { letGo } from "../../animation/course.ts";
import type { AnimEntry } from "../../animation/registry.ts";
import type { ArgsOf } from "../../parser/ast.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import type { ParameterOf } from "../../parser/kinds/cueKinds.ts";
import { journeyOf } from "./journeyRun.ts";
import { type PathPlan, readPathPlan } from "./pathPlan.ts";
import { travellerOf } from "./traveller.ts";

/** What a live coder, or another cue, can change on an object that performers have in hand. */
const TUNABLE: ReadonlySet<ParameterOf<"cueO2P">> = new Set([
  "dur",
  "at",
  "loop",
  "mode",
  "ease",
  "start",
  "end",
  "osc",
  "oscAddr",
  "oscaddr",
]);

interface Tuning {
  readonly args: MovingArgs;
  readonly plan: PathPlan;
}

const tunings = new WeakMap<object, Tuning>();

/** The plan of an animation as it has been changed since. */
export function tunedPlan(cfg: object, plan: PathPlan): PathPlan {
  return tunings.get(cfg)?.plan ?? plan;
}

/** Takes what a cue says anew that has fired again: it holds from where the object is now, or from its next start. */
export function retune({ el, cfg }: AnimEntry, said: ArgsOf<"cueO2P">): void {
  const args = tunings.get(cfg)?.args ?? cfg.astArgs;
  const before = lastOfEach(args);
  const changes = said.filter(
    ({ type, value }) => TUNABLE.has(type) && JSON.stringify(value) !== JSON.stringify(before[type]),
  );
  if (changes.length === 0) return;
  const isChanged = (name: string) => changes.some(({ type }) => type === name);
  const tuned = [...args.filter(({ type }) => !isChanged(type)), ...changes];
  const plan = readPathPlan(lastOfEach(tuned));
  if (!plan) return;
  tunings.set(cfg, { args: tuned, plan });
  const { osc, oscAddr } = readCommonArguments(tuned);
  Object.assign(cfg, { osc, oscAddr });
  if (cfg._armState === "running") {
    const position = travellerOf(el)?.t ?? 0;
    cfg._start();
    journeyOf(el)?.goOnFrom(position);
  } else if (cfg._armState === "paused") {
    letGo(cfg);
  }
}
