/** More than anybody plays a pattern: such a number was meant to be one of its values. */
const MOST_ROUNDS = 32;

/** A pattern of numbers in which the last one was hardly meant to count its rounds. */
export function doubtfulRounds(cue: string): { readonly text: string; readonly at: number } | null {
  for (const { 0: written, 1: name = "", 2: steps = "", index: at } of cue.matchAll(
    /\b(P(?:seq|shuf|x?rand))\(([^()[\]]*,[^()[\]]*)\)/g,
  )) {
    const last = steps.slice(steps.lastIndexOf(",") + 1).trim();
    const rounds = last === "" ? Number.NaN : Number(last);
    if (Number.isNaN(rounds) || (rounds <= MOST_ROUNDS && Number.isInteger(rounds))) continue;
    return {
      text: `The last number of a pattern says how often it is played: ${last} is never heard. Write ${name}(${steps}, inf)`,
      at: at + written.lastIndexOf(last),
    };
  }
  return null;
}
