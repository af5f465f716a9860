import { defineCue } from "../engine/defineCue.ts";

/** `random(…)` is part of the cue language, and starts nothing. */
export function handleRandomCue(): void {
  console.log("[random] This cue does nothing.");
}

defineCue("cueRandom", { fire: handleRandomCue });
