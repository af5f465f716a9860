import type { NotationCues } from "../../projects/lists/contributions.ts";
import type { Arrival, Company } from "../people/company.ts";

export type SharedNotationCues = ReturnType<typeof shareNotationCues>;

/** The notation cues that performers make while the piece runs. */
export function shareNotationCues(company: Company, stored: NotationCues) {
  return {
    async answer({ message: { project }, from }: Arrival<"notation_cues_request">): Promise<void> {
      company.tell(from, "notation_cues_response", { project, ...(await stored.list(project)) });
    },

    /** Whoever was overtaken hears what the others have written, and does its own change to that. */
    async replace({ message, from }: Arrival<"notation_cues_store">): Promise<void> {
      const { project, cues, revision } = message;
      const { isTaken, ...list } = await stored.replace(project, cues, revision);
      if (isTaken) company.tellAll("notation_cues_response", { project, ...list });
      else company.tell(from, "notation_cues_response", { project, ...list });
    },
  };
}
