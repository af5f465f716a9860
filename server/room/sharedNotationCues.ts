import type { NotationCues } from "../projects/contributions.ts";
import type { Arrival, Company } from "./company.ts";

export type SharedNotationCues = ReturnType<typeof shareNotationCues>;

/** The notation cues that performers make while the piece runs. */
export function shareNotationCues(company: Company, stored: NotationCues) {
  return {
    async answer({ message: { project }, from }: Arrival<"notation_cues_request">): Promise<void> {
      company.tell(from, "notation_cues_response", { project, cues: await stored.cues(project) });
    },

    replace({ message: { project, cues }, from }: Arrival<"notation_cues_store">): void {
      stored.replace(project, cues);
      company.tellOthers(from, "notation_cues_response", { project, cues });
    },
  };
}
