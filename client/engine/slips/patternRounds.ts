import type { Slip } from "./slip.ts";

/** Nobody plays a pattern more often: a higher number at its end was meant to be one of its values. */
const MOST_ROUNDS = 32;

/** Patterns of numbers in which the last one was hardly meant to count its rounds. */
export function doubtfulRounds(cue: string): Slip[] {
  return [...cue.matchAll(/\b(P(?:seq|shuf|x?rand))\(([^()[\]]*,[^()[\]]*)\)/g)].flatMap(
    ({ 0: written, 1: name = "", 2: steps = "", index: at }) => {
      const last = steps.slice(steps.lastIndexOf(",") + 1).trim();
      const rounds = last === "" ? Number.NaN : Number(last);
      if (Number.isNaN(rounds) || (rounds <= MOST_ROUNDS && Number.isInteger(rounds))) return [];
      const text = `The last number of a pattern says how often it is played: ${last} is never heard. Write ${name}(${steps}, inf)`;
      return [{ text, at: at + written.lastIndexOf(last) }];
    },
  );
}
