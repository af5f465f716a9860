import { BindingPresets } from "../../control/bindingPresets.ts";
import { bindParam, isOscRef, isSignalRef } from "../../control/paramBinding.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { glide } from "../../sound/graph/build.ts";
import type { Course } from "./course.ts";
import { within } from "./ranges.ts";
import type { SynthGraph } from "./synthGraph.ts";
import type { ToneSource } from "./toneSource.ts";

/** A signal can lift a voice above the level that its cue can begin with. */
const LEVEL = { min: 0, max: 0.5, default: 0.08 };

/** Seconds in which a parameter comes two thirds nearer to a new value. */
const FOLLOWING = 0.02;

/** What follows signals while a voice sounds; its own level and pitch, where they do. */
export interface FollowedSignals {
  readonly level: number | undefined;
  readonly pitch: number | undefined;
  end(): void;
}

/** `follow(fader1.t, 200, 800)` and its like. */
export function isFollowed(written: CueValue | undefined): boolean {
  return isSignalRef(written) || isOscRef(written);
}

export function followSignals(
  params: ParamsOf<"cueSynth">,
  { gain, panner, filter }: SynthGraph,
  source: ToneSource,
  soon: () => number,
): FollowedSignals {
  const ends: (() => void)[] = [];
  /** Answers the value to begin with; undefined when nothing is followed. */
  const follow = (
    written: CueValue | undefined,
    range: typeof LEVEL,
    change: (value: number) => void,
  ): number | undefined => {
    const limits = [range.min, range.max] as const;
    const binding = bindParam(written, (value) => change(within(limits, value)), range);
    ends.push(binding.unbind);
    return binding.isBinding ? within(limits, binding.value) : undefined;
  };
  const toward = (course: Course) => (value: number) => course.approach(value, soon(), FOLLOWING);

  const level = follow(params["amp"], LEVEL, toward(gain));
  const isTone = source.kind === "tone";
  const pitch = isTone
    ? follow(params["freq"], BindingPresets.frequency, (value) => source.follow(value, soon()))
    : undefined;
  if (panner) follow(params["pan"], BindingPresets.pan, (value) => glide(panner.pan, value, panner.context));
  if (filter) {
    follow(params["cutoff"] ?? params["filterFreq"], BindingPresets.filterFreq, toward(filter.cutoff));
    follow(params["q"] ?? params["resonance"], BindingPresets.filterQ, toward(filter.resonance));
  }
  return {
    level,
    pitch,
    end() {
      for (const end of ends) end();
    },
  };
}
