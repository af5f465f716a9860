import { defineCue } from "../engine/defineCue.ts";

/** `random(…)` is part of the cue language, and starts nothing. */
function handleRandomCue(): void {
  console.log("[random] This cue does nothing.");
}

defineCue("cueRandom", { fire: handleRandomCue });
