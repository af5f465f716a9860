import type { Arrival } from "../people/company.ts";

export type CountdownSequences = ReturnType<typeof keepSequences>;

/** The countdowns that people have prepared. They belong to the evening, not to one of its projects. */
export function keepSequences() {
  let sequences: readonly unknown[] = [];
  return {
    all: (): unknown[] => [...sequences],
    offer({ message }: Arrival<"countdown_sequences">): void {
      if (sequences.length === 0 || message.changed) sequences = message.sequences;
    },
  };
}
